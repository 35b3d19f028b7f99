import type { Change, CopiedItem } from '#contract/rooms/changes.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import { writeCopied } from '../saved/copy-offset.ts';
import { type InSteps, onceInSteps } from './in-steps.ts';
import { leaveSteps } from './merge.ts';

/** Up to so many components are written at once, and what has as many characters is put together and sent at once. */
const [few, longStep] = [200, 1_000_000];

/** What steps have brought, and what is still to be written for co-editors: that is done before it changes again. */
const unwritten = new Map<QZ_Component, () => void>();

interface Brought {
  readonly cids: readonly string[];
  readonly groups: readonly CopiedItem[];
}

const known = new WeakMap<object, Brought>();

/**
 * What a long record of this window brings. Each edit of others is compared with it, also before its text is written: to write and read that
 * for them would hold the window up.
 */
export const knownToBring = (change: object): Brought | undefined => known.get(change);

/** One of them is about to have another value. */
export const writeIfBrought = (component: QZ_Component): void => unwritten.get(component)?.();

/** Something else is about to happen to the page. */
export function writeBrought(): void {
  for (const write of unwritten.values()) write();
}

/** The record of groups and components that come to the page, as they are now. Of many it is written after the window has shown them. */
export function bringing(
  groups: readonly CopiedItem[],
  components: readonly QZ_Component[],
  currentGroupEdit: string | null,
): Change<'undoChange'> {
  const texts = new Map<QZ_Component, string>();
  const groupTexts = groups.map((group) => JSON.stringify(group));
  const write = (component: QZ_Component) => {
    unwritten.delete(component);
    const text = texts.get(component) ?? writeCopied(component);
    texts.set(component, text);
    return text;
  };
  const writing = onceInSteps(function* (): InSteps<string> {
    const items = [...groupTexts];
    for (const component of components) {
      items.push(JSON.stringify(copyOf(write(component))));
      yield;
    }
    return `[${items.join(',')}]`;
  });
  const areFew = components.length <= few;
  if (areFew && components.reduce((sum, component) => sum + write(component).length, 0) <= longStep)
    return { type: 'undoChange', components: writing.find(), currentGroupEdit };
  if (!areFew) for (const component of components) unwritten.set(component, () => write(component));
  const change: Change<'undoChange'> = {
    type: 'undoChange',
    get components() {
      return writing.find();
    },
    currentGroupEdit,
  };
  known.set(change, { cids: components.map(({ cid }) => cid), groups: groupTexts.map((text) => JSON.parse(text)) });
  return leaveSteps(change, [writing.findInTurns]);
}

const copyOf = (componentXML: string): CopiedItem => ({
  componentQueue: [{ componentObj: null, componentXML, pasteInPlace: true, componentParent: null }],
});
