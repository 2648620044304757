// The motion trail of a body: pale, with soft edges.
each float fade = 0;
each float size = 1;
#vertex
void Place()
{
    // Draw the trail behind the player: in front of him, it would make him look pale.
    world += normal * ((size - 1.0) * 0.1) + normalize(world - eye) * 0.35;
}
#fragment
vec4 Paint()
{
    float left = max(1.0 - fade, 0.0), facing = abs(dot(normalize(normal), normalize(eye - world)));
    float alpha = 0.52 * left * left * smoothstep(0.05, 0.7, facing) * color.a;
    return vec4(mix(color.rgb, vec3(1), 0.7) * 0.92 * alpha, alpha);
}
