#include "tests/game/scripting/script_run.h"

namespace game::Tests {

// Scripts with their expected logs and results. The mutation test changes them at random.
const std::vector<Case>& LanguageCases() {
    static const std::vector<Case> cases = {
        // ---- Numbers and operators
        {"1 + 2 * 3;", "7"},
        {"Log.Add(7 / 2); Log.Add(7 / 2.0); Log.Add(7 / 0); Log.Add(7 % 0); Log.Add(-5.5 % 2); 1.0 / 0;",
         "3 3.5 0 7 -1.5 Infinity"},
        {"int a = 2147483647, one = 1; Log.Add(a + one); Log.Add(long.MinValue / -1); checked(a + 1);",
         "-2147483648 -9223372036854775808 OverflowException: Arithmetic operation resulted in an overflow."},
        {"Log.Add(1 << 33); Log.Add(-8 >> 1); Log.Add(~5); Log.Add(6 & 3 | 8 ^ 1); true | false;",
         "8589934592 -4 -6 11 True"},
        {"Log.Add((int)3.7); Log.Add((int)(-3.7)); Log.Add((char)65); Log.Add('a' + 1); float f = 0.1; f;", "3 -3 A 98 0.1"},
        {"int speed = 3; Log.Add((int)-speed); Log.Add((float)+2.5); (speed) - 1;", "-3 2.5 2"},
        {"int i = 1; Log.Add(i++ + ++i); i *= 5; i -= 1; i %= 4; i;", "4 2"},
        {"bool T() { Log.Add(1); return true; } Log.Add(false && T()); Log.Add(true || T()); true && T();",
         "False True 1 True"},
        {"var speed = false ? 1 : 0.5; speed;", "0.5"},
        {"float Half(float x) => x / 2; Half(1);", "0.5"},
        {"if (1) Log.Add(1);", "ScriptRuntimeException: Expected bool, got Int64"},
        {"Log.Add(double.NaN < 1); Log.Add(double.NaN == double.NaN); Log.Add(\"a\" < \"b\"); true + 1;",
         "True False True ScriptRuntimeException: Cannot add Boolean and Int64"},
        {"double C(double x) => Math.Clamp(x, 0, 1); Log.Add(C(0.5)); Log.Add(Math.Clamp(0.5, 0, 1)); Math.Max(2, 3) + "
         "Math.Round(2.5);",
         "0.5 0.5 5"},

        // What was read before a change keeps its value, whatever became of the variable.
        {"int a = 1; int F(int x, int y) => x * 10 + y; Log.Add(a + (a = 5)); Log.Add(F(a, a = 2)); Log.Add(a++ * 100 + a); "
         "object o = 1; o = \"text\"; o = 2; o;",
         "6 52 203 2"},
        {"int n = 0; for (int i = 0; i < 6; i++) if (i > 1 && i != 3 || i == 0) n = n * 10 + i + 1; "
         "bool odd = n % 2 == 1 && n > 0; Log.Add(odd); while (true) { if (++n > 2000) break; } n;",
         "False 2001"},
        {"long wide = 2147483647; int narrow = 2147483647; wide += 1; narrow += narrow; double half = 1; half = half / 2; "
         "Log.Add(wide); Log.Add(narrow); half;",
         "2147483648 -2 0.5"},
        // Calls within one run: who fails, who catches, and what is left of the frames between them.
        {"int Deep(int n) { if (n == 0) throw new Exception(\"deep\"); try { return Deep(n - 1) + 1; } finally { "
         "Log.Add(n); } } "
         "int kept = 7; try { Deep(3); } catch (Exception e) { Log.Add(e.Message); } kept;",
         "1 2 3 deep 7"},
        {"int Endless(int n) => Endless(n + 1); double Half(double x) => x; Endless(0); Half(3);",
         "ScriptRuntimeException: script call depth limit exceeded (100)"},

        // ---- Texts
        {"var n = 3; $\"{n} of {n * 1.5:0.00}, {255:X4} {null}!\";", "3 of 4.50, 00FF !"},
        {"Log.Add(1 + \"a\" + null + true); Log.Add(string.Format(\"{0,3}|{1,-3}|\", 1, 'x')); (1234.5).ToString(\"N1\");",
         "1aTrue   1|x  | 1,234.5"},
        {"var s = \" Größe,b \".Trim(); Log.Add(s.Length); Log.Add(s.ToUpper()); Log.Add(s.IndexOf(',')); "
         "string.Join(\"+\", s.Split(','));",
         "7 GRÖßE,B 5 Größe+b"},
        {"Log.Add(\"aXbX\".Replace(\"X\", \"--\").Substring(1, 4).PadLeft(6, '.')); \"abc\".Substring(4);",
         "..--b- ArgumentOutOfRangeException: string.Substring: 'startIndex' is out of range."},
        {"int n; Log.Add(int.TryParse(\"12\", out n)); Log.Add(n); var b = new StringBuilder(); foreach (var c in \"ab\") "
         "b.Append(c).Append(n); b.ToString();",
         "True 12 a12b12"},

        // ---- Statements
        {"for (int i = 0; i < 9; i++) { if (i == 1) continue; if (i == 4) break; Log.Add(i); } int k = 0; do { k++; "
         "continue; } while (k < 3); k;",
         "0 2 3 3"},
        {"for (int i = 0; i < 4; i++) { switch (i) { default: Log.Add(\"d\"); break; case 1: continue; case 2: case 3: "
         "Log.Add(i); } Log.Add(\".\"); }",
         "d . 2 . 3 ."},
        {"int i = 0; top: i++; if (i < 3) goto top; goto end; i = 9; end: i;", "3"},
        {"int x = 1; { int y = x + 1; x = y; } return x;", "2"},

        // ---- Collections and tuples
        {"var a = new int[2][]; a[1] = new int[] { 5, 6 }; Log.Add(a.Length); a[1][1];", "2 6"},
        {"var a = new int[] { 3, 1, 2 }; a[0] += 4; Array.Sort(a); Log.Add(string.Join(\",\", a)); a[3];",
         "1,2,7 IndexOutOfRangeException: Index was outside the bounds of the array."},
        {"var l = new List<float> { 0.7f, 0.2f, 0.4f }; l.Sort((a, b) => a - b); l[0];", "0.2"},
        {"var l = new List<int> { 5, 1, 4 }; l.Insert(1, 9); l.Remove(4); l.Sort((a, b) => b - a); Log.Add(l.Find(x => x < "
         "9)); "
         "Log.Add(l.RemoveAll(x => x == 1)); var copy = new List<int>(l); copy.AddRange(copy); string.Join(\",\", copy);",
         "5 1 9,5,9,5"},
        {"var l = new List<int> { 1 }; foreach (var x in l) l.Add(x);",
         "InvalidOperationException: Collection was modified; enumeration operation may not execute."},
        {"var d = new Dictionary<string, int> { { \"b\", 1 }, { \"a\", 2 } }; d[\"b\"]++; d[\"c\"] = 3; d.Remove(\"a\"); "
         "int v; d.TryGetValue(\"c\", out v); "
         "foreach (var p in d) Log.Add(p.Key + p.Value); Log.Add(v); d[\"a\"];",
         "b2 c3 3 KeyNotFoundException: The given key 'a' was not present in the dictionary."},
        {"var s = new HashSet<int> { 1, 2, 3 }; var t = new List<int> { 2, 3 }; Log.Add(s.Overlaps(t)); "
         "Log.Add(s.IsSupersetOf(t)); "
         "Log.Add(s.IsSubsetOf(t)); Log.Add(s.RemoveWhere(x => x < 2)); s.SetEquals(t);",
         "True True False 1 True"},
        {"var l = new List<int> { 1, 2 }; var a = new int[3]; l.CopyTo(a, 1); Log.Add(a[2]); "
         "Log.Add(string.Join(\",\", l.ConvertAll(x => \"n\" + x))); Log.Add(\"a;b,c\".Split(new char[] { ';', ',' "
         "}).Length); "
         "\"a;b\".IndexOfAny(new char[] { ';' });",
         "2 n1,n2 3 1"},
        {"var s = new HashSet<int>(); for (int i = 0; i < 1000; i++) { s.Add(i % 300); if (i % 3 == 0) s.Remove(i % 300); } "
         "s.Count;",
         "200"},
        {"var q = new Queue<int>(); var s = new Stack<int>(); for (int i = 0; i < 4; i++) { q.Enqueue(i); s.Push(i); } "
         "q.Dequeue(); "
         "Log.Add(s.Pop()); string.Join(\"\", q) + string.Join(\"\", s);",
         "3 123210"},
        {"(int, string) F() => (1, \"a\"); var (n, s) = F(); Log.Add(s + n); Log.Add((1, 2) == (1, 2)); (1, 2, 3, 4, 5, 6, "
         "7, 8, 9).Rest;",
         "a1 True (8, 9)"},
        {"var v = new Vec3(1, 2, 3); var l = new List<Vec3> { v }; v.x = 9; var a = new Vec3[2]; a[0] = v; Log.Add(l[0]); "
         "a[1];",
         "1, 2, 3 0, 0, 0"},
        // Each variable, field and parameter has a structure of its own, whichever way it came there.
        {"class C { public Vec3 home = new Vec3(1, 2, 3); static Vec3 last; void Raise(Vec3 p) { p.y = 20; Log.Add(p.y); } "
         "Vec3 Home() => home; "
         "public void Go() { Vec3 up = home; up.y = 10; var other = up; other.y = 11; home = other; other.y = 12; "
         "Raise(home); var given = Home(); given.y = 13; last = given; given.y = 14; other = true ? home : up; other.y = "
         "15; "
         "if (home is Vec3 found) found.y = 16; Vec3 one, two; one = two = home; one.y = 17; "
         "Log.Add(up.y); Log.Add(home.y); Log.Add(last.y); Log.Add(two.y); home.y += 1; } } var c = new C(); c.Go(); "
         "c.home.y;",
         "20 10 11 13 11 12"},
        // What an array holds can be changed in part, and nothing is called twice for it.
        {"var way = new Vec3[3]; int n = 0; int Next() { Log.Add(\"next\"); return 1; } way[2].y = 3; way[Next()].x += 2; "
         "way[2].y++; Log.Add(way[1]); Log.Add(way[2].z = 5); way[2];",
         "next 2, 0, 0 5 0, 4, 5"},
        {"class C { Vec3[] way = new Vec3[2]; public float Go() { this.way[1].y = 4; way[1].y *= 2; return way[1].y; } } "
         "new "
         "C().Go();",
         "8"},
        {"void Turn(ref Vec3 v) { v.x = 5; } var v = new Vec3(1, 2, 3); var w = v; Turn(ref v); Log.Add(w.x); v.x;", "1 5"},
        {"var o = new { Name = \"x\", N = 2 }; o.Name + o.N;", "x2"},

        // ---- Classes
        {"class P { public int A = 2; public List<int> L = new List<int> { 1 }; public int B { get; set; } = 3; public int "
         "C => A * B; "
         "static int made; public P() { made++; } public static int Made => made; } "
         "var p = new P { A = 4 }; p.B++; new P(); Log.Add(p.C + p.L.Count); P.Made;",
         "17 2"},
        {"class C : B { public C() : this(1) { Log.Add(\"C\"); } private C(int x) : base(x + 1) {} public override string "
         "N() => \"c\" + base.N(); } "
         "class B : A { public B(int x) { Log.Add(x); } public override string N() => \"b\"; } "
         "abstract class A { public A() { Log.Add(\"A\"); } public abstract string N(); public string Say() => N() + \"!\"; "
         "} new C().Say();",
         "A 2 C cb!"},
        {"abstract class A { public abstract int F(); } class B : A { public override int F() => base.F(); } new B().F();",
         "ScriptRuntimeException: Cannot call the abstract method 'F'"},
        {"class O { public string F(int x) => \"i\"; public string F(double x) => \"d\"; public static string F(string x, "
         "int y = 2) => x + y; "
         "public string G(object x) => F(x); } var o = new O(); o.G(1) + o.G(1.5) + o.G(\"s\") + o.G(1) + O.F(\"t\");",
         "idiit2"},
        {"struct V { public int X; public V(int x) { X = x; } public static V operator +(V a, V b) => new V(a.X + b.X); "
         "public static bool operator ==(V a, V b) => a.X == b.X; public int this[int i] { get { return X + i; } set { X = "
         "value; } } } "
         "var v = new V(1) + new V(2); Log.Add(v != new V(3)); v[0] += 4; v[10];",
         "False 17"},
        {"void Swap(ref int a, ref int b, out int sum) { var t = a; a = b; b = t; sum = a + b; } int x = 1, y = 2, s; "
         "Swap(ref x, ref y, out s); $\"{x}{y}{s}\";",
         "213"},
        {"class Box<T> { public T Item; } var b = new Box<int>(); Log.Add(b.Item); b.Item = 2.9; b.Item;", "0 2"},
        {"enum E { A, B = 5, C, D = -2, F } interface I { int N(); } class K : I { public int N() => E.C + E.F; } new "
         "K().N();",
         "5"},
        {"class N { public N Next; public int V = 1; } var n = new N(); Log.Add(n.Next?.Next.V); Log.Add(n?.V); n.Next.V;",
         "null 1 ScriptRuntimeException: Null reference reading 'V'"},

        // ---- Lambdas
        {"var all = new List<Func<int>>(); for (int i = 0; i < 3; i++) all.Add(() => i * 10); foreach (var f in all) "
         "Log.Add(f());",
         "0 10 20"},
        {"var k = 2; var add = a => b => a + b + k; Func<int, int> half = x => x / 2.0; Log.Add(add(1)(3)); half(5);",
         "6 2"},
        {"int F() { int Fact(int n) => n < 2 ? 1 : n * Fact(n - 1); return Fact(5); } F();", "120"},
        {"class S { int sum; public Action<int> On; void Take(int x) { sum += x; } "
         "public int Go() { new List<int> { 1, 2 }.ForEach(Take); On = x => sum *= x; On(2); this.On(2); return sum; } } "
         "new S().Go();",
         "12"},

        // ---- Patterns
        {"string K(object o) => o switch { null => \"null\", int n when n > 9 => \"big\", int => \"int\", string s => s, > "
         "1.0 and < 2.0 => \"one\", _ => \"?\" }; "
         "K(null) + K(10) + K(1) + K(\"s\") + K(1.5) + K(2.5);",
         "nullbigintsone?"},
        {"object o = \"x\"; if (o is string s && s.Length == 1) Log.Add(s); Log.Add(o is not null); Log.Add(3 is 1 or 3); "
         "new List<int>() is IEnumerable<int>;",
         "x True True True"},
        {"enum S { Idle, Racing } switch (S.Racing) { case S.Idle: Log.Add(0); break; case S.Racing: Log.Add(1); break; } "
         "Gear.High switch { Gear.Low => 0, Gear.High => 5 };",
         "1 5"},

        // ---- Exceptions and using
        {"try { try { throw new ArgumentNullException(\"a\"); } catch (FormatException) { Log.Add(0); } catch "
         "(ArgumentException e) { Log.Add(e.Message); throw; } "
         "catch (Exception) { Log.Add(0); } finally { Log.Add(\"f\"); } } catch (Exception e) { Log.Add(e is "
         "ArgumentNullException); }",
         "a f True"},
        {"try { throw new FormatException(); } catch (FormatException) {} catch (Exception) { Log.Add(\"armed\"); } throw "
         "\"text\";",
         "ScriptRuntimeException: text"},
        {"int F() { int x = 1; try { try { return x; } finally { x = 2; Log.Add(x); } } finally { Log.Add(\"outer\"); } } "
         "F();",
         "2 outer 1"},
        {"int F() { try { throw null; } finally { return 3; } } for (int i = 0; i < 2; i++) try { int i2 = 5; continue; } "
         "finally { Log.Add(i); } F();",
         "0 1 3"},
        {"try { goto after; } catch { Log.Add(\"armed\"); } finally { Log.Add(\"f\"); } after: throw new Exception(\"x\");",
         "f Exception: x"},
        {"var made = new Exception(\"m\"); void T(object e) { throw e; } try { Probe.Apply(x => T(made), 1); } catch "
         "(Exception e) { Log.Add(e == made); } "
         "try { Probe.Fail(); } catch (InvalidOperationException e) { Log.Add(e.Message); } try { Probe.Fail(); } finally "
         "{}",
         "True from the host InvalidOperation: from the host"},
        {"class R { string n; public R(string n) { this.n = n; } public void Dispose() { Log.Add(n); } } "
         "int F() { using var a = new R(\"a\"); using (new R(\"b\")) { return 1; } } F();",
         "b a 1"},

        // ---- Iterators
        {"IEnumerable<int> Odd(int n) { for (int i = 0; i < n; i++) { if (i % 2 == 0) continue; if (i > 5) yield break; "
         "yield return i; } } "
         "var odd = Odd(99); foreach (var x in odd) Log.Add(x); Log.Add(odd.MoveNext()); string.Join(\"\", odd);",
         "1 3 5 False 135"},
        {"class B { protected int step = 2; public virtual int F() => 1; } class G : B { static int k = 10; int own = 3; "
         "int Twice(int x) => x * 2; public override int F() => 0; "
         "public IEnumerable All() { yield return step + own + base.F(); int n; int.TryParse(\"7\", out n); yield return n; "
         "yield return Probe.Apply(x => x + own + this.step, k); yield return Probe.Apply(Twice, 4); } public static "
         "IEnumerable S() { yield return k; } } "
         "string.Join(\",\", new G().All()) + \",\" + string.Join(\",\", G.S());",
         "6,7,15,8,10"},
        {"IEnumerable F() { try { yield return 1; yield return 2; } finally { Log.Add(\"f\"); } } foreach (var x in F()) "
         "Log.Add(x);",
         "f 1 2"},

        // ---- Async methods that never have to wait
        {"class A { int n = 1; async Task<int> One() { return n; } async Task<int> Bad() { throw new "
         "FormatException(\"bad\"); } "
         "public async Task Go() { var sum = 0; for (int i = 0; i < 4; i++) { if (i == 1) continue; sum += await One(); } "
         "Log.Add(sum); "
         "try { await Bad(); } catch (OverflowException) { Log.Add(0); } catch (FormatException e) { Log.Add(e.Message); } "
         "finally { Log.Add(await One()); } "
         "var f = async x => x + await One() + sum; Log.Add(await f(10)); foreach (var x in new int[] { 7 }) try { return; "
         "} finally { Log.Add(x); } } } "
         "new A().Go(); 0;",
         "3 bad 1 14 7 0"},

        // ---- The host
        {"var p = new Probe { count = 2.9 }; p.count++; p.place = Vec3.up * 2 + new Vec3(1, 0, 0); p.gear = Gear.High; p[1] "
         "+= 2; "
         "Log.Add(p.count); Log.Add(p.place.y); Log.Add(p.gear); Log.Add((int)p.gear); p.numbers = new int[] { 4 }; "
         "p.numbers[0] + p.Named(10);",
         "5 2 High 5 54"},
        {"string P(object x) => Probe.Pick(x); Log.Add(P(1) + P(1.5) + P(\"a\") + P(1)); Log.Add(Probe.Sum(1)); "
         "Log.Add(Probe.Maybe(false)); "
         "int half, count = 1; Probe.Split(9, out half, ref count); Log.Add(half + count); Probe.Echo(new List<int> { 8 "
         "})[0];",
         "intdoubletextint 11 null 6 8"},
        {"class L { public void On(int x) { Log.Add(x); } public void Go(Probe p) { p.Pinged += On; p.Ping(1); p.Pinged -= "
         "On; p.Ping(2); "
         "var f = x => Log.Add(-x); p.Pinged += f; p.Ping(3); p.Pinged -= f; p.Ping(4); p.Pinged = f; } } new L().Go(new "
         "Probe());",
         "1 -3 ScriptRuntimeException: 'Pinged' is an event: use += or -= on it"},
        {"var p = new Probe(); Probe.Kill(p); Log.Add(p == null); p.count;", "True MissingObject: The object was destroyed"},
        {"Probe p = null; Log.Add(p is Probe found); Log.Add(p switch { Probe q => 1, _ => 2 }); p = new Probe(); p is "
         "Probe;",
         "False 2 True"},
        {"Probe.Sum(\"x\", 1);", "ArgumentException: Probe.Sum: 'a' is string where int is needed."},
        {"Log.Add(nameof(Probe.count)); Log.Add(default(Vec2)); typeof(int) == typeof(Int32);", "count 0, 0 True"},
    };
    return cases;
}

}  // namespace game::Tests
