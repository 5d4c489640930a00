"""Where each old namespace goes."""
GAME = """KRB KRB::Analytics KRB::LocalNotifications KRB::OnlineLevelStore KRB::RuntimeEditor KRBRacingLine MultiplayerFusion
VYRFramework VYRFramework::IoC VYRFramework::Rendering VYRGames VYRGames::CommunityContent VYRGames::RacingLine VYRGames::RuntimeEditor
VYRGames::RuntimeEditor::Brushes VYRGames::RuntimeEditor::Filtering VYRGames::RuntimeEditor::Handles VYRGames::RuntimeEditor::Handles::Ring
VYRGames::RuntimeEditor::Handles::TransformGizmoInternal
VYRGames::RuntimeEditor::Inspector
VYRGames::RuntimeEditor::ObjectTrees VYRGames::RuntimeEditor::Props VYRGames::RuntimeEditor::RuntimeGizmos
VYRGames::RuntimeEditor::Transformation VYRGames::RuntimeEditor::Undo VYRGames::RuntimeEditor::UndoOperations VYRGames::SnagwireSdk
VYRGames::TaggedEventSystem VYRGames::UserInterface VYRGames::UserInterface::Dialogs VYRGames::VisualScripting VehicleState
KRB::Scripting VYRGames::Scripting VYRGames::Scripting::Ui VYRGames::Scripting::Engine VYRGames::Scripting::Engine::Modding VYRGames::Scripting::Engine::ScriptApi VYRGames::Scripting::Modding
""".split()
SCRIPTING = """VYRGames::Scripting::Binding VYRGames::Scripting::Emit VYRGames::Scripting::Lexing
VYRGames::Scripting::Parsing VYRGames::Scripting::Syntax VYRGames::Scripting::VirtualMachine""".split()
ROOTS = {"VYRFramework", "VYRGames", "KRB", "KRBRacingLine", "MultiplayerFusion", "GameEntities", "VehicleState", "game"}

def new(old):
    """Where a namespace of the game goes; all others stay."""
    if old in GAME: return "game"
    if old == "GameEntities": return "game::GameEntities"
    if old in SCRIPTING: return "game::scripting"
    if old.split("::")[0] not in ROOTS or old == "game": return old
    parts = old.split("::")
    up = new("::".join(parts[:-1]))
    if up == "game" or parts[0] == "game": return up + "::" + parts[-1]
    return "game::" + parts[-1] if up == "game::scripting" else up + "::" + parts[-1]
