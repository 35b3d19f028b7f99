import { z } from 'zod';

/** A shape as a type that people and models read. Its limits are left out. */
export function shapeInWords(shape: z.ZodType): string {
  const schema = z.toJSONSchema(shape, { io: 'input' });
  const named = Object.entries(schema.$defs ?? {}).map(([name, each]) => `, where ${name} is ${told(each)}`);
  return told(schema) + named.join('');
}

type Schema = z.core.JSONSchema.BaseSchema;

/** A description is an example where it stands in quotes. */
function told(schema: Schema): string {
  const { description, type } = schema;
  if (!description) return form(schema);
  return type === 'string' && description.startsWith('"') ? description : `${form(schema)} (${description})`;
}

function form({ $ref, const: only, enum: values, anyOf, type, items, properties = {}, required = [] }: Schema): string {
  // What holds more of its own kind has a name.
  if ($ref) return $ref.replace(/^.*\//, '');
  if (only !== undefined) return JSON.stringify(only);
  if (values) return values.map((value) => JSON.stringify(value)).join(' | ');
  if (anyOf) return anyOf.map((each) => told(each as Schema)).join(' | ');
  if (type === 'array') {
    const item = told(items as Schema);
    return item.includes(' | ') && !item.startsWith('{') ? `(${item})[]` : `${item}[]`;
  }
  if (type !== 'object') return [type].flat().join(' | ').replace('integer', 'number');
  const fields = Object.entries(properties).map(
    ([name, value]) => `${name}${required.includes(name) ? '' : '?'}: ${told(value as Schema)}`,
  );
  return `{ ${fields.join('; ')} }`;
}
