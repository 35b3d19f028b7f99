import { DomUtils } from 'htmlparser2';
import type { UpdatableFrame } from '#contract/automations/calls.ts';
import { componentOf, contentTypes } from '#contract/automations/types.ts';
import { cutText } from '#contract/cut-text.ts';
import { type StoredDocument, titlesOf } from '../automations/stored-document.ts';
import { parseShallow } from '../base/shallow.ts';
import { type StoredText, searched } from '../store/searched.ts';

/** What an automation makes as a component, by its class. The first type stands for those that are made of the same. */
const typesByClass = new Map(
  contentTypes.toReversed().flatMap((type) => (componentOf(type) ? ([[componentOf(type) as string, type]] as const) : [])),
);

/** The components that an automation can update, in the saved pages of a board. */
export function framesIn(pages: readonly StoredText[]): UpdatableFrame[] {
  return componentsIn(pages, ...typesByClass.keys()).flatMap((element) => {
    const { type: kind = '', cid } = element.attribs;
    const type = typesByClass.get(kind);
    return type && cid ? [{ id: cid, type: type.id, title: titleIn(element) || type.label }] : [];
  });
}

/** A board may be very long, so only what names one of the words is parsed. What automations update holds no other component. */
const componentsIn = (pages: readonly StoredText[], ...words: string[]): Element[] =>
  pages
    .flatMap((page) => searched(page).partsWith(...words))
    .flatMap((part) => DomUtils.getElementsByTagName('component', parseShallow(part, { xmlMode: true })));

type Element = ReturnType<typeof DomUtils.getElementsByTagName>[number];

/** The title that the document has, or that stands above it. Tables have none, and are told apart by their fields. */
function titleIn(element: Element): string {
  for (const document of documentsIn(element)) {
    const title = document.settings?.boardTitle ?? document.title ?? titlesOf(document.cols, 'name').join(', ');
    if (typeof title === 'string' && title.trim()) return cutText(title.trim(), 100);
  }
  const above = DomUtils.findOne(({ attribs }) => attribs.name === 'text', element.children);
  return above ? cutText(DomUtils.textContent(above).trim(), 100) : '';
}

/** What a component of these pages holds. */
export function documentsOf({ pages, itemId }: { readonly pages: readonly StoredText[]; readonly itemId: string }): StoredDocument[] {
  const element = componentsIn(pages, itemId).find(({ attribs }) => attribs.cid === itemId);
  return element ? documentsIn(element) : [];
}

const documentsIn = (element: Element): StoredDocument[] =>
  DomUtils.findAll(({ attribs }) => 'name' in attribs, element.children).flatMap((each) => readDocument(DomUtils.textContent(each)) ?? []);

function readDocument(text: string): StoredDocument | undefined {
  try {
    const json = text.startsWith('%') ? decodeURIComponent(text) : text;
    return json.startsWith('{') ? Object(JSON.parse(json)) : undefined;
  } catch {
    return undefined;
  }
}
