// Light that falls on the grass: an oval.
each vec4 measure = vec4(3, 3, 0, 0);
#fragment
vec4 Paint()
{
    vec2 all = measure.xy * 0.5, p = (uv - 0.5) * measure.xy;
    float end = min(all.x, all.y), from = length(max(abs(p) - (all - end), 0.0)) / end;
    float light = max(1.0 - from * from, 0.0);
    return vec4(color.rgb * (light * light * color.a), 0);
}
