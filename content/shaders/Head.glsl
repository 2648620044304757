// A face and its hair. The picture tells where brows, beard, lips and eyes are.
each vec4 hair = vec4(0.16, 0.11, 0.08, 1);
#use Figure
#fragment
vec4 Paint()
{
    vec3 n = normalize(normal), skin = color.rgb * mix(vec3(1.08, 0.86, 0.78), vec3(1.06, 0.99, 0.93), tint.r);
    if (tint.g > 0.5)
    {
        float strand = sin(world.x * 900.0) * sin(world.z * 700.0 + world.y * 500.0);
        return vec4(Figure(hair.rgb * (1.0 + 0.12 * strand), n, tint.r, 0.12), 1);
    }
    vec3 is = texture(picture, uv).rgb;
    float eyeball = smoothstep(0.55, 0.9, is.b), lips = smoothstep(0.05, 0.42, is.b) * (1.0 - eyeball);
    vec3 c = mix(skin, skin * vec3(0.92, 0.62, 0.6), lips);
    c = mix(c, hair.rgb, is.g * (1.0 - tint.b));
    c = mix(c, mix(vec3(1.0, 0.66, 0.45), vec3(0.93, 0.92, 0.9), smoothstep(0.3, 0.8, is.r)), eyeball) * is.r;
    return vec4(Figure(c, n, tint.r, 0.14 + eyeball * 0.5), 1);
}
