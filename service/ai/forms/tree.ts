import { z } from 'zod';
import { hex } from '#contract/ai/colors.ts';
import { name } from '#contract/ai/limits.ts';
import { type Flavour, flavours } from '#contract/powerups/tree-flavours.ts';

const statuses = Object.values<Flavour>(flavours).flatMap((flavour) => Object.keys(flavour.statuses)) as [string, ...string[]];
const text = z.string().optional();

const node = z
  .object({
    name,
    role: text,
    department: text,
    /** Who does a task. */
    owner: text,
    url: text,
    /** Whatever has no field of its own. */
    note: text,
    status: z.enum(statuses).optional(),
    colour: hex.optional(),
    /** Parts of a page. */
    sections: z.array(name).optional(),
    get below() {
      return z.array(node).optional();
    },
  })
  .meta({ id: 'node' });

/** A tree as a model writes it. */
export const tree = z.object({ title: z.string(), kind: z.enum(['people', 'work', 'pages']), root: node });

export type TreeNodeAnswer = z.output<typeof node>;
