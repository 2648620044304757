// The usual surface: its picture and colour in the light of the scene.
#fragment
vec4 Paint()
{
    vec4 c = Sample();
    return vec4(Lit(c.rgb, normalize(normal)), c.a);
}
