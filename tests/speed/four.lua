function Loop(n)
  local sum = 0
  for i = 0, n - 1 do sum = sum + i * 2 % 7 end
  return sum
end

function Fib(n)
  if n < 2 then return n end
  return Fib(n - 1) + Fib(n - 2)
end

function Sort(n)
  local a, seed = {}, 12345
  for i = 0, n - 1 do
    seed = (seed * 1103515245 + 12345) % 2147483648
    a[i] = seed % 100000
  end
  local gap = n // 2
  while gap > 0 do
    for i = gap, n - 1 do
      local v, j = a[i], i
      while j >= gap and v < a[j - gap] do
        a[j] = a[j - gap]
        j = j - gap
      end
      a[j] = v
    end
    gap = gap // 2
  end
  return a[0] + a[n // 2] + a[n - 1]
end

local Truck = {}
Truck.__index = Truck
function Truck:Step(dt)
  self.speed = self.speed + (10 - self.place) * dt
  self.place = self.place + self.speed * dt
end

function Objects(n)
  local all = {}
  for i = 1, 100 do all[i] = setmetatable({place = i - 1.0, speed = 0.0}, Truck) end
  for k = 1, n do
    for i = 1, 100 do all[i]:Step(0.01) end
  end
  local sum = 0
  for i = 1, 100 do sum = sum + all[i].place end
  return math.floor(sum * 1000)
end
