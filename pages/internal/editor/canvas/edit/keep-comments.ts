import { isRecord } from '#contract/plain-data.ts';
import { decodeDocument, encodeDocument } from '#contract/powerups/document.ts';
import { pinProperties } from '#contract/records/PinEntry.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import type { QZ_Page } from '../../model/QZ_Page.ts';

type Talks = Map<string, readonly unknown[]>;

/** A component that is a conversation of its own. */
export const isPin = ({ e2xml }: QZ_Component) => Object.values(pinProperties).some((name) => name in e2xml.settings.properties);

/** Others may add some, or delete them, while other content is on its way: ask when it is there. */
export const pinsOn = ({ childComponents }: QZ_Page): readonly QZ_Component[] => childComponents.data.filter(isPin);

/** Whether people have said something on a page. */
export const hasComments = ({ childComponents }: QZ_Page): boolean =>
  childComponents.data.some((component) => isPin(component) || talksIn(component).size > 0);

/**
 * What people have said on a page is no part of its content: `source` is about to take the place of that, and gets the comments that the
 * cards and frames of both have now. The pins of the page stay there. Answers how many comments have lost what they stood on.
 */
export function keepComments(page: QZ_Page, source: QZ_Page): number {
  const { childComponents } = source;
  const { childComponents: present } = page;
  const stays = new Set(pinsOn(page).map(({ cid }) => cid));
  for (const pin of childComponents.toArray()) {
    if (!stays.has(pin.cid)) continue;
    childComponents.removeItem(pin);
    source.changes++;
  }
  // Few have any, and each of the earlier ones looks through them.
  const talks = new Map(present.data.map((component) => [component, talksIn(component)] as const).filter(([, { size }]) => size > 0));
  const placed = new Set<readonly unknown[]>();
  for (const earlier of childComponents) {
    // A page that was restored before has its components under new ids.
    const same = page.getComponentByCID(earlier.cid);
    const others = same ? [same] : [...talks.keys()].filter(({ NAME }) => NAME === earlier.NAME);
    const found: Talks = new Map(others.flatMap((other) => [...(talks.get(other) ?? [])]));
    for (const name of found.size > 0 ? textsOf(earlier) : []) {
      const document = documentIn(earlier, name);
      const talked = withTalks(document, found, placed);
      if (talked === document) continue;
      earlier.e2xml.setProperty(name, written(talked, earlier, name));
      source.changes++;
    }
  }
  const lost = [...talks.values()].flatMap((each) => [...each.values()]).filter((comments) => !placed.has(comments));
  return lost.flat().length;
}

const textsOf = ({ mergedTexts = [] }: QZ_Component) => mergedTexts;

const storedText = (component: QZ_Component, name: string) => String(component.e2xml.settings.properties[name] ?? '');

function documentIn(component: QZ_Component, name: string): unknown {
  const text = storedText(component, name);
  try {
    return text.startsWith('%') ? decodeDocument(text) : JSON.parse(text);
  } catch {
    return undefined;
  }
}

const written = (document: unknown, component: QZ_Component, name: string) =>
  storedText(component, name).startsWith('%') ? encodeDocument(document) : JSON.stringify(document);

/** The comments of each item in a component, by its id. */
function talksIn(component: QZ_Component): Talks {
  const talks: Talks = new Map();
  const look = (value: unknown): void => {
    if (isRecord(value) && typeof value.id === 'string' && Array.isArray(value.comments)) talks.set(value.id, value.comments);
    if (typeof value === 'object' && value) for (const each of Object.values(value)) look(each);
  };
  for (const name of textsOf(component)) look(documentIn(component, name));
  return talks;
}

function withTalks(value: unknown, talks: Talks, placed: Set<readonly unknown[]>): unknown {
  if (Array.isArray(value)) {
    const items = value.map((each) => withTalks(each, talks, placed));
    return items.some((each, index) => each !== value[index]) ? items : value;
  }
  if (!isRecord(value)) return value;
  const comments = typeof value.id === 'string' ? talks.get(value.id) : undefined;
  if (comments) placed.add(comments);
  const fields = Object.entries(value).map(([name, each]) => [
    name,
    name === 'comments' && comments ? comments : withTalks(each, talks, placed),
  ]);
  if (comments && !('comments' in value)) fields.push(['comments', comments]);
  return fields.some(([name, each]) => each !== value[name as string]) ? Object.fromEntries(fields) : value;
}
