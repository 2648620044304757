// The default surface: texture and colour, lit by the scene.
#fragment
vec4 Paint()
{
    vec4 c = Sample();
    return vec4(Lit(c.rgb, normalize(normal)), c.a);
}
