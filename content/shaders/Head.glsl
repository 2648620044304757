// A face and its hair. The texture says where brows, beard, lips and eyes are. If the fourth component of "hair" is 1, the player
// is cheering.
each vec4 hair = vec4(0.16, 0.11, 0.08, 0);
// 0 by day, higher under floodlights.
uniform float _Glossiness = 0;
#use Figure
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), skin = color.rgb * mix(vec3(1.08, 0.86, 0.78), vec3(1.07, 0.96, 0.94), tint.r);
    vec3 is = texture(picture, uv).rgb;
    // Skin shows through short hair.
    if (tint.g > 0.5)
        return vec4(Figure(mix(hair.rgb * (0.3 + is.r), skin * 0.8, tint.b * 0.6), n, tint.r, 0.4 * is.r * is.r), 1);
    // The texture of the open mouth is beside the face.
    bool shouts = hair.a > 0.5 && abs(uv.x - 0.375) < 0.1125 && abs(uv.y - 0.75) < 0.077;
    if (shouts) is = textureLod(picture, uv + vec2(0.5, -0.67), 0.0).rgb;
    float eyeball = smoothstep(0.55, 0.9, is.b), lips = smoothstep(0.05, 0.42, is.b) * (1.0 - eyeball);
    vec3 c = mix(skin, skin * vec3(0.95, 0.74, 0.71), lips);
    c = mix(c, hair.rgb, is.g * (1.0 - tint.b));
    c = mix(c, mix(vec3(1.0, 0.66, 0.45), vec3(0.93, 0.92, 0.9), smoothstep(0.3, 0.8, is.r)), eyeball) * is.r;
    return vec4(Flesh(c, n, tint.r, 0.16 + eyeball * 0.5 + _Glossiness), 1);
}
