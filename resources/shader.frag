#ifdef GL_ES
precision mediump float;
#endif

uniform sampler2D texture;
uniform vec3 light_pos;
uniform vec3 light_color;

varying vec3 v_position;
varying vec3 v_normal;
varying vec3 v_axis_color;
varying vec2 v_texcoord;

void main()
{
    // The axes have no texture and shine by themselves.
    if (v_texcoord == vec2(0.0, 0.0)) {
        gl_FragColor = vec4(v_axis_color, 1.0);
        return;
    }

    float diffuse = max(dot(normalize(v_normal), normalize(light_pos - v_position)), 0.0);
    vec3 light = (0.55 + 0.6 * diffuse) * light_color;
    gl_FragColor = vec4(light * texture2D(texture, v_texcoord).rgb, 1.0);
}
