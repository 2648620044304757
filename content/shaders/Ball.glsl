#use Figure
#fragment
vec4 Paint() { return vec4(Figure(texture(picture, uv).rgb, normalize(normal), 0.75 + 0.25 * normalize(normal).y, 0.3), 1); }
