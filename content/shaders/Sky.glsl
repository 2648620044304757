uniform vec4 above = vec4(0.16, 0.36, 0.68, 1);
uniform vec4 horizon = vec4(0.70, 0.82, 0.92, 1);
uniform vec4 cloud = vec4(1, 0.99, 0.97, 0.75);
#fragment
vec4 Paint()
{
    vec3 way = normalize(world - eye);
    float up = max(way.y, 0.0);
    vec3 c = mix(horizon.rgb, above.rgb, pow(up, 0.55));
    float glow = max(dot(way, sun), 0.0);
    c += sun_color * (pow(glow, 12.0) * 0.25 + pow(glow, 600.0) * 2.0);
    vec2 at = way.xz / (up + 0.12) * 0.11 + vec2(time * 0.0006, 0);
    float cover = smoothstep(0.42, 0.72, texture(picture, at).r) * smoothstep(0.02, 0.16, up) * cloud.a;
    return vec4(mix(c, cloud.rgb, cover), 1);
}
