import { z } from 'zod';
import { type Calls, call, id, projectId, text, user } from '../shapes.ts';

/** `id` is that of a page, a folder or the project. The address and the markup of the notes are escaped. */
const nodeData = z.object({
  id,
  projectId,
  url: text,
  notes: z.string().max(200_000),
  /** Class names of the icon font. */
  icon: text.optional(),
  /** Pictures of the project's library. */
  files: z
    .array(z.object({ id: text, name: text }))
    .max(100)
    .optional(),
  /** The id of the file that shows in place of the page's picture. */
  thumbnail: text.optional(),
});
export type NodeData = z.output<typeof nodeData>;

/** What the sitemap knows of a node beyond its page. */
export const QZ_SiteMapManager = {
  listNode_data: call({ user }, { projectId }).answers<NodeData[]>(),
  updateNode_data: call({ user }, { nodeData }).answers(),
};
export type QZ_SiteMapManager = Calls<typeof QZ_SiteMapManager>;
