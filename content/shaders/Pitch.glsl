#use Grass
vec4 Paint() { return Grass(tint.rgb, tint.a, 0.0); }
