// The soft contact shadow of something that stands on the grass. It stays on the ground and fades when its owner jumps.
#vertex
void Place()
{
    float high = max(world.y - 0.02, 0.0);
    tint.a = clamp(1.0 - high * 1.4, 0.0, 1.0);
    world.y = 0.012;
}
#fragment
vec4 Paint()
{
    vec2 from = uv * 2.0 - 1.0;
    float near = max(1.0 - dot(from, from), 0.0);
    return vec4(0, 0, 0, near * near * color.a * tint.a);
}
