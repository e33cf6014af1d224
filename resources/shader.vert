attribute vec3 a_position;
attribute vec3 a_normal;
attribute vec2 a_texcoord;

uniform mat4 mvp_matrix;
uniform mat4 model_matrix;
uniform mat4 normal_matrix;

varying vec3 v_position;
varying vec3 v_normal;
varying vec3 v_axis_color;
varying vec2 v_texcoord;

void main()
{
    gl_Position = mvp_matrix * vec4(a_position, 1.0);
    v_position = (model_matrix * vec4(a_position, 1.0)).xyz;
    v_normal = (normal_matrix * vec4(a_normal, 0.0)).xyz;
    v_axis_color = a_normal;
    v_texcoord = a_texcoord;
}
