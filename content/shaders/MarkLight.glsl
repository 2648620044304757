// Light on the grass: an oval, or a rectangle with an edge and slanted stripes. "measure": its size in metres, 0 for an oval or 1
// for a rectangle, and the width of the edge.
each vec4 measure = vec4(3, 3, 0, 0.08);
#fragment
vec4 Paint()
{
    vec2 all = measure.xy * 0.5, p = (uv - 0.5) * measure.xy;
    float light;
    if (measure.z < 0.5)
    {
        float end = min(all.x, all.y), from = length(max(abs(p) - (all - end), 0.0)) / end;
        light = max(1.0 - from * from, 0.0);
        light *= light;
    }
    else
    {
        vec2 edge = all - abs(p);
        float pixel = max(fwidth(p.x) + fwidth(p.y), 0.002), stripe = abs(fract((p.x + p.y) * 0.44) - 0.5) * 2.25;
        light = 0.28 + 0.9 * (measure.w > 0.0 ? clamp((measure.w - min(edge.x, edge.y)) / pixel + 0.5, 0.0, 1.0) : 0.0)
            + 0.16 * clamp((0.05 - stripe) / pixel + 0.5, 0.0, 1.0) * min(1.0, 0.1 / pixel);
    }
    return vec4(color.rgb * (light * color.a), 0);
}
