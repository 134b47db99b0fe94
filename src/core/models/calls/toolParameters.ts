/** The JSON Schema of a tool that takes these arguments and no others. */
export function toolParameters(properties: object, required?: string[]): object {
  return { type: 'object', properties, ...(required && { required }), additionalProperties: false };
}
