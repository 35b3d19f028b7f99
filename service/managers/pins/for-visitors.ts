import { decodeMarkup, htmlEncode } from '#contract/markup.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';

/** The text of a page as visitors get it: with the pinned comments of the team only where the link allows comments, and nobody behind a reaction. */
export function pageForVisitors({ enableComments }: Pick<VisitedProject, 'enableComments'>, data: string): string {
  const shown = enableComments
    ? data
    : data
        .split(/(?=<component\b)/)
        .map(withoutThread)
        .join('');
  return shown.replace(property, (whole, start: string, json: string) =>
    /\bname="reactionJson"/.test(start) ? start + htmlEncode(anonymous(decodeMarkup(json))) : whole,
  );
}

const thread = /^<component\b[^<>]*\btype="QZ_(?:Comment|AudioComment|VideoComment)Comp"/;
const end = '</component>';

/** What follows the start of a component, up to the next one; of a thread only what comes after its end. */
function withoutThread(part: string): string {
  if (!thread.test(part)) return part;
  const at = part.indexOf(end);
  return at < 0 ? '' : part.slice(at + end.length);
}

/** No tag is looked at twice, whatever the page says: it answers strangers. */
const property = /(<property\b[^<>]*>)([^<]*)/g;

/** The reactions without their authors: as many as there are, each by somebody else. */
function anonymous(json: string): string {
  try {
    const { cid, reactions } = JSON.parse(json);
    return JSON.stringify({ cid, reactions: reactions?.map(({ id }: { id: string }, index: number) => ({ id, username: String(index) })) });
  } catch {
    return '{}';
  }
}
