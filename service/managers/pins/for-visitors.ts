import { decodeMarkup } from '#contract/markup.ts';
import { countValues, mostValues, parsedJSON } from '#contract/plain-data.ts';
import { writeProperty } from '#contract/saved-property.ts';
import type { VisitedProject } from '../../store/PublicLinks.ts';
import { readForVisitors } from './read-for-visitors.ts';

const [sidebarStart, sidebarEnd] = ['<sidebar-conceptbuilders', '</sidebar-conceptbuilders>'] as const;

/** The XML of a project as visitors get it: without the personas of its sidebar, which show on no page. */
export function projectForVisitors(xml: string): string {
  const [start, end] = [xml.indexOf(sidebarStart), xml.lastIndexOf(sidebarEnd)];
  if (start < 0) return xml;
  return xml.slice(0, start) + (end < start ? '' : xml.slice(end + sidebarEnd.length));
}

/**
 * The text of a page or symbol as visitors get it: with the pinned comments of the team only where the link allows comments, and without
 * what the team says on its cards and tasks, what it has asked of the AI, and anybody's address. What is too much to be read is missing.
 */
export function pageForVisitors({ enableComments }: Pick<VisitedProject, 'enableComments'>, data: string): string {
  const shown = enableComments
    ? data
    : data
        .split(/(?=<component\b)/)
        .map(withoutThread)
        .join('');
  let values = 0;
  return shown.replace(property, (whole, start: string, text: string) => {
    const [, name = ''] = /\bname="(\w+)"/.exec(start) ?? [];
    const read = Object.hasOwn(readForVisitors, name) && readForVisitors[name];
    if (!read || !text) return whole;
    const value = values > mostRead ? '' : textOf(start, text);
    values += costOfText + countValues(value, mostRead);
    return values > mostRead ? start : writeProperty(name, read(value)).slice(0, -'</property>'.length);
  });
}

/** No board that people use holds so many values, and reading more takes all memory. */
const mostRead = 2 * mostValues;
/** In values: what reading a text takes, however short it is. */
const costOfText = 10;

function textOf(start: string, text: string): string {
  const value = decodeMarkup(text);
  return start.includes(' escaped="true"') ? String(parsedJSON(`"${value}"`)) : value;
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
