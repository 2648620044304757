// A glow in a single colour. It is added to the background, which shows through.
each vec4 _GlowColor = vec4(0);
#fragment
vec4 Paint() { return vec4(_GlowColor.rgb, 0); }
