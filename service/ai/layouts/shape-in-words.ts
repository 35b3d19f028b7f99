import { z } from 'zod';

/** A shape as a type that people and models read. Its limits are left out. */
export const shapeInWords = (shape: z.ZodType): string => told(z.toJSONSchema(shape, { io: 'input' }));

type Schema = z.core.JSONSchema.BaseSchema;

function told({ const: only, enum: values, anyOf, type, items, properties = {}, required = [], description }: Schema): string {
  if (only !== undefined) return JSON.stringify(only);
  if (values) return values.map((value) => JSON.stringify(value)).join(' | ');
  if (anyOf) return anyOf.map((each) => told(each as Schema)).join(' | ');
  if (type === 'array') {
    const item = told(items as Schema);
    return item.includes(' | ') && !item.startsWith('{') ? `(${item})[]` : `${item}[]`;
  }
  if (type !== 'object') return description ?? [type].flat().join(' | ').replace('integer', 'number');
  const fields = Object.entries(properties).map(
    ([name, value]) => `${name}${required.includes(name) ? '' : '?'}: ${told(value as Schema)}`,
  );
  return `{ ${fields.join('; ')} }`;
}
