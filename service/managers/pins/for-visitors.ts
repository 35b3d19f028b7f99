import { decodeMarkup, htmlEncode } from '#contract/markup.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';

/** The text of a page as visitors get it: with the pinned comments of the team only where the link allows comments, and nobody behind a reaction. */
export function pageForVisitors({ enableComments }: Pick<VisitedProject, 'enableComments'>, data: string): string {
  const shown = enableComments ? data : data.replace(threads, '');
  return shown.replace(reactions, (_property, start: string, json: string) => start + htmlEncode(anonymous(decodeMarkup(json))));
}

const threads = /<component\b[^>]*\btype="QZ_(?:Comment|AudioComment|VideoComment)Comp".*?<\/component>/gs;
const reactions = /(<property\b[^>]*\bname="reactionJson"[^>]*>)([^<]*)/g;

/** The reactions without their authors: as many as there are, each by somebody else. */
function anonymous(json: string): string {
  try {
    const { cid, reactions } = JSON.parse(json);
    return JSON.stringify({ cid, reactions: reactions?.map(({ id }: { id: string }, index: number) => ({ id, username: String(index) })) });
  } catch {
    return '{}';
  }
}
