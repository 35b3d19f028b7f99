import { DomUtils } from 'htmlparser2';
import type { UpdatableFrame } from '#contract/automations/calls.ts';
import { componentOf, contentTypes } from '#contract/automations/types.ts';
import { parseShallow } from '../base/shallow.ts';
import type { Service } from '../Service.ts';

/** What an automation makes as a component, by its class. The first type stands for those that are made of the same. */
const typesByClass = new Map(
  contentTypes.toReversed().flatMap((type) => (componentOf(type) ? ([[componentOf(type) as string, type]] as const) : [])),
);

/** The components of a board that an automation can update, as they were saved. The caller has checked that the user may open the board. */
export function listFrames(service: Service, boardId: string): UpdatableFrame[] {
  return componentsOf(service, boardId).flatMap((element) => {
    const { type: kind = '', cid } = element.attribs;
    const type = typesByClass.get(kind);
    return type && cid ? [{ id: cid, type: type.id, title: titleIn(element) || type.label }] : [];
  });
}

function componentsOf({ database }: Service, boardId: string): Element[] {
  const pages = database.all<{ data: string }>('SELECT data FROM pages WHERE projectid = ? AND deleteDate IS NULL', boardId);
  return pages.flatMap(({ data }) => DomUtils.getElementsByTagName('component', parseShallow(data, { xmlMode: true })));
}

type Element = ReturnType<typeof DomUtils.getElementsByTagName>[number];

/** The title that the document has, or that stands above it. Tables have none, and are told apart by their fields. */
function titleIn(element: Element): string {
  for (const document of documentsIn(element)) {
    const title = document.settings?.boardTitle ?? document.title ?? titlesOf(document.cols, 'name').join(', ');
    if (typeof title === 'string' && title.trim()) return title.trim().slice(0, 100);
  }
  const above = DomUtils.findOne(({ attribs }) => attribs.name === 'text', element.children);
  return above ? DomUtils.textContent(above).trim().slice(0, 100) : '';
}

/** What a component of a board holds, as it was saved. */
export function documentsOf(service: Service, boardId: string, itemId: string): StoredDocument[] {
  const element = componentsOf(service, boardId).find(({ attribs }) => attribs.cid === itemId);
  return element ? documentsIn(element) : [];
}

/** The lists of a Kanban board. */
export const listsIn = ({ columns }: StoredDocument): string[] => titlesOf(columns, 'title');

const titlesOf = (list: unknown, name: string): string[] =>
  (Array.isArray(list) ? list : []).map((each) => String(Object(each)[name] ?? '').trim()).filter(Boolean);

const documentsIn = (element: Element): StoredDocument[] =>
  DomUtils.findAll(({ attribs }) => 'name' in attribs, element.children).flatMap((each) => readDocument(DomUtils.textContent(each)) ?? []);

export interface StoredDocument {
  readonly title?: unknown;
  readonly settings?: { readonly boardTitle?: unknown };
  readonly columns?: unknown;
  /** The fields of a table. */
  readonly cols?: unknown;
}

function readDocument(text: string): StoredDocument | undefined {
  try {
    const json = text.startsWith('%') ? decodeURIComponent(text) : text;
    return json.startsWith('{') ? Object(JSON.parse(json)) : undefined;
  } catch {
    return undefined;
  }
}
