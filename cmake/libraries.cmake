# External libraries, named by their purpose. Each area lists those that it uses.
find_package(PkgConfig REQUIRED)
find_package(Threads REQUIRED)

function(library name)
    cmake_parse_arguments(PARSE_ARGV 1 lib "" "" "PACKAGES;LINK;DEFINE")
    add_library(${name} INTERFACE)
    target_link_libraries(${name} INTERFACE ${lib_LINK})
    target_compile_definitions(${name} INTERFACE ${lib_DEFINE})
    if(lib_PACKAGES)
        # Calls pkg-config directly: pkg_check_modules() would start it twenty times for each library, which
        # takes most of the time of a first configuration.
        execute_process(COMMAND ${PKG_CONFIG_EXECUTABLE} --cflags --libs ${lib_PACKAGES}
            OUTPUT_VARIABLE flags OUTPUT_STRIP_TRAILING_WHITESPACE COMMAND_ERROR_IS_FATAL ANY)
        separate_arguments(flags UNIX_COMMAND "${flags}")
        foreach(flag ${flags})
            if(flag MATCHES "^-I(.+)")
                target_include_directories(${name} SYSTEM INTERFACE ${CMAKE_MATCH_1})
            elseif(flag MATCHES "^-[lL]")
                target_link_libraries(${name} INTERFACE ${flag})
            else()
                target_compile_options(${name} INTERFACE ${flag})
            endif()
        endforeach()
    endif()
endfunction()

library(boost_stacktrace LINK dl Threads::Threads)
library(boost_asio PACKAGES openssl)
library(tbb PACKAGES tbb)
library(json)
library(sdl PACKAGES sdl2)
library(desktop PACKAGES dbus-1)  # always there, since SDL depends on it
library(bullet PACKAGES bullet)
library(graphics PACKAGES epoxy egl)
library(pictures PACKAGES libpng libjpeg libwebp libzstd LINK gif astcenc DEFINE ASTCENC_DYNAMIC_LIBRARY)
library(sound PACKAGES sndfile vorbisenc)
library(text PACKAGES freetype2 harfbuzz fribidi libpng)
library(speech LINK flite_cmu_us_rms flite_cmu_us_slt flite_cmulex flite_usenglish flite)
library(expat PACKAGES expat)
library(cultures PACKAGES icu-i18n)
library(zip PACKAGES libzip zlib)
library(packing PACKAGES libzstd)
library(crypto PACKAGES libcrypto)
library(sqlite PACKAGES sqlite3)
library(curl PACKAGES libcurl)
library(enet PACKAGES libenet)
library(qr PACKAGES libqrencode)
library(fmt PACKAGES fmt)
library(fewer_triangles LINK meshoptimizer)
# Debian's FFmpeg contains x264, which has the GPL. Whoever distributes the game without its source code needs
# another build of FFmpeg.
library(films LINK dl)  # only the headers are used, see engine/app/ffmpeg.h
