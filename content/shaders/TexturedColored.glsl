// A simple head for slow machines: only skin, hair and brows, with simple lighting.
each vec4 hair = vec4(0.16, 0.11, 0.08, 0);
#use Figure
#fragment
vec4 Paint()
{
    vec3 is = texture(picture, uv).rgb, skin = color.rgb * mix(vec3(1.08, 0.86, 0.78), vec3(1.07, 0.96, 0.94), tint.r);
    if (tint.g > 0.5) return vec4(Figure(hair.rgb * (0.3 + is.r), normalize(normal), tint.r, 0.0), 1);
    return vec4(Flesh(mix(skin, hair.rgb, is.g * (1.0 - tint.b)) * is.r, normalize(normal), tint.r, 0.0), 1);
}
