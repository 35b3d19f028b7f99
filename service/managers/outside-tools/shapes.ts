import { z } from 'zod';

/** The token of an outside tool. It travels in a header. */
export const tokenShape = z.string().regex(/^[!-~]{1,4000}$/, 'This is no token.');
/** An id of an outside tool. It becomes part of an address. */
export const outsideId = z.string().regex(/^[\w-]{1,128}$/, 'An id has only letters, numbers, - and _.');
export const namedShape = z.looseObject({
  name: z.string(),
  thumbnail_url: z
    .url({ protocol: /^https?$/ })
    .optional()
    .catch(undefined),
});
