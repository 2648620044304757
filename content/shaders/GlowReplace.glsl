// Whoever glows, all in one colour. It is light: what is behind it shows through.
each vec4 _GlowColor = vec4(0);
#fragment
vec4 Paint() { return vec4(_GlowColor.rgb, 0); }
