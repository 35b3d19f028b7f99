import { takeTurns } from '#common/utils/next-frame.ts';
import { parseStored } from '#common/utils/storage.ts';
import type { CutEdit } from '#contract/managers/QZ_FeedbackManager.ts';
import type { Owner } from '../PropertyStore.ts';
import type { QZ_Component } from '../QZ_Component.ts';
import type { QZ_Group } from '../QZ_Group.ts';
import type { QZ_GroupManager } from '../QZ_GroupManager.ts';
import type { QZ_Page } from '../QZ_Page.ts';
import { QZ_PagePool } from '../QZ_PagePool.ts';
import { groupForNew } from '../riding.ts';
import { finish, finishInTurns, type InSteps } from '../sharing/in-steps.ts';
import type { SymbolHistory } from '../symbol-history.ts';
import { isPreviewing, withoutPreview } from '../undo/step.ts';
import { writeCopied } from './copy-offset.ts';
import { applyGroup, writeGroup } from './group-element.ts';
import { createComponent, readElements, removeOffsets } from './load-page.ts';
import { writeAttributes } from './markup.ts';
import { newIdFor, renewIds, renewReferences } from './new-ids.ts';
import { inPortions } from './portions.ts';

/**
 * Components and groups of a page as text, which also another window or project can paste. `from` tells that page from all others: a
 * duplicate of its project has the same ids in the same places.
 */
export function writeCopy(items: readonly Owner[], page: QZ_Page, root = 'latticocopy', cut?: Cut, from?: string): string {
  const ofCut = cut && { cut: true, ...(cut.edit && { edit: JSON.stringify(cut.edit) }) };
  return `<${root}${writeAttributes({ ...ofCut, ...(from && { from }) })}>${finish(writeItems(items, page, writeCopied))}</${root}>`;
}

/** The same for a copy that stays in this window. A long one is written while the user is answered. */
export async function writeCopyInTurns(items: readonly Owner[], page: QZ_Page): Promise<string> {
  return `<latticocopy>${await finishInTurns(writeItems(items, page, writeCopied))}</latticocopy>`;
}

/** What is copied leaves its place, with this edit if anything was said about it and the service will know. */
export interface Cut {
  readonly edit: CutEdit | undefined;
}

/** Components and groups as the text of a library, which keeps saved components and the masters of symbols. */
export function writeLibrary(items: readonly Owner[], page: QZ_Page): string {
  return `<library version="1.0">${finish(writeItems(items, page, ({ e2xml }) => e2xml.formXML()))}</library>`;
}

export const withoutHistory = (library: string): string => library.replace(/^(<library[^>]*?) history="[^"]*"/, '$1');

/** The same library, which also says what its components once were. */
export const withHistory = (library: string, history: SymbolHistory): string =>
  withoutHistory(library).replace(/^<library[^>]*/, (start) => `${start}${writeAttributes({ history: JSON.stringify(history) })}`);

/**
 * Reads a text that this editor or the whiteboard has copied or saved; null for any other text. The components of a long one are made in
 * portions, between which the user is answered.
 */
export async function readCopy(text: string): Promise<Copy | null> {
  if (!/^\s*<(?:latticocopy|mindcovecopy|library)[\s>]/.test(text)) return null;
  const portions = inPortions(text);
  const isLong = portions.length > 1;
  const roots: Element[] = [];
  const made: QZ_Component[] = [];
  for (const portion of portions) {
    if (isLong) await takeTurns();
    const root = await readElements(portion);
    if (!/^\s*<library/.test(text)) removeOffsets(root);
    if (isLong) made.push(...elementsIn(root).map(createComponent));
    roots.push(root);
  }
  return new Copy(roots, isLong ? made : undefined);
}

const elementsIn = (root: Element) => [...root.getElementsByTagName('component')];

/**
 * Whether a text needs assets that another project may lack: pictures, uploaded fonts, applications, or what the service knows of a comment.
 * In a local file only their names are stored.
 */
export const needsAssets = (text: string): boolean =>
  /name="(?:comment|reaction)Json"[^<]*&quot;id\\?&quot;|name="(?:(?:image|file)ID|(?:artifact|prototype)Data)"[^>]*>[^<]|(?:\/|%2F)images(?:\/|%2F)[\w-]|%22(?:coverFileID|src|poster|image)%22%3A%22|(?:image|video|audio|src|url)\\?&quot;:\\?&quot;[\w-]+(?:\.\w+)?\\?&quot;|\]\([\w-]+(?:\.\w+)?\)|name="fontType"[^>]*>[^<]+\.\w+</.test(
    text,
  );

export interface CutThreads {
  readonly cids: string[];
  readonly edit: CutEdit | null;
}

export interface Offset {
  readonly dx?: number;
  readonly dy?: number;
}

/** Copied components and groups, which can be added to pages any number of times. */
export class Copy {
  /** The threads of a cut copy that stand on pages which this window does not have. */
  standing: ReadonlySet<string> = new Set();
  /** The new ids that the `made` components have already, and the group for which they are meant. */
  private renewed: { readonly ids: Map<string, string>; readonly into: string } | undefined;

  constructor(
    private readonly roots: readonly Element[],
    private made?: readonly QZ_Component[],
  ) {}

  /** The copy itself, with its groups: it is around the last portion. */
  private get whole(): Element | null | undefined {
    return this.roots.at(-1)?.firstElementChild;
  }

  private get elements(): Element[] {
    return this.roots.flatMap(elementsIn);
  }

  get isOfBoard(): boolean {
    return this.whole?.localName === 'mindcovecopy';
  }

  /** The page that it was copied on, as `writeCopy` was told. */
  get from(): string | null {
    return this.whole?.getAttribute('from') ?? null;
  }

  private get isCut(): boolean {
    return this.whole?.getAttribute('cut') === 'true';
  }

  /** What was said about something that was cut, by its `cid`, and the edit that took it away. */
  get cutThreads(): CutThreads {
    const elements = this.isCut ? this.elements : [];
    const kindOf = (element: Element) => element.getAttribute('type') ?? '';
    const kinds = new Map(elements.map((element) => [kindOf(element), element]));
    const tipped = new Set([...kinds].flatMap(([kind, element]) => (createComponent(element).tip ? kind : [])));
    const cids = elements.flatMap((element) => (tipped.has(kindOf(element)) ? createComponent(element).cid : []));
    return { cids, edit: parseStored<CutEdit>(this.whole?.getAttribute('edit') ?? '') ?? null };
  }

  /** What the copied master of a symbol was before it was edited. */
  get history(): SymbolHistory | undefined {
    const text = this.whole?.getAttribute('history');
    return text ? JSON.parse(text) : undefined;
  }

  /**
   * Adds them on top of the page, `dx` and `dy` away from where they were copied, inside the group `into` when one is given.
   * Returns the new components and groups that lie in no other new group.
   */
  addTo(page: QZ_Page, { dx = 0, dy = 0 }: Offset, into = ''): Owner[] {
    const { renewed } = this;
    this.renewed = undefined;
    const areRenewed = renewed?.into === into;
    // They were meant for another group.
    if (renewed && !areRenewed) this.made = undefined;
    const ids = areRenewed ? renewed.ids : new Map<string, string>();
    const groups = this.addGroups(page.groupManager, ids, into);
    const { components, moved } = this.createFor(page);
    for (const component of components) {
      component.GROUPID = ids.get(component.GROUPID) ?? groupForNew(component, into);
      component.moveBy(dx, dy);
      if (!areRenewed) renewIds(component, ids, moved.has(component));
    }
    for (const item of areRenewed ? groups : [...groups, ...components]) renewReferences(item, ids);
    for (const component of components) page.addComponent(component);
    return [...groups.filter(({ parent }) => parent === into), ...components.filter(({ GROUPID }) => GROUPID === into || GROUPID === '')];
  }

  /** Gives the components their new ids ahead, while the user is answered: of thousands, that takes long. */
  async renewAhead(into = ''): Promise<void> {
    const { components } = this;
    // Which of what was said is moved, and keeps its id, is known only when it is added.
    if (this.renewed || (this.isCut && components.some(({ tip }) => tip))) return;
    const ids = new Map<string, string>();
    for (const { id } of this.groupElements) newIdFor(id, ids);
    if (ids.has(into)) ids.set(into, into);
    await finishInTurns(renewAll(components, ids));
    this.renewed = { ids, into };
    // To add them takes long enough by itself.
    await takeTurns();
  }

  /**
   * The components that come to a page. What was said about something that was cut is one conversation: it is `moved`, and comes with the
   * first paste alone, unless that is undone.
   */
  private createFor(page: QZ_Page): { components: readonly QZ_Component[]; moved: ReadonlySet<QZ_Component> } {
    const all = this.components;
    this.made = undefined;
    if (!this.isCut) return { components: all, moved: new Set() };
    const pages = [page, ...QZ_PagePool.getPages().data];
    const isTaken = ({ cid }: QZ_Component) => this.standing.has(cid) || pages.some((each) => each.getComponentByCID(cid));
    const moved = new Set(all.filter((component) => component.tip && !isTaken(component)));
    const isCutAlone = all.every(({ tip }) => tip);
    return { components: isCutAlone ? all : all.filter((component) => !component.tip || moved.has(component)), moved };
  }

  /** The copied components as they lay, to be looked at: the next ones that are added are these. */
  get components(): readonly QZ_Component[] {
    this.made ??= this.createComponents();
    return this.made;
  }

  /** The copied components themselves, which are on no page. */
  createComponents(): QZ_Component[] {
    return this.elements.map(createComponent);
  }

  private get groupElements(): Element[] {
    return [...(this.whole?.getElementsByTagName('qzgroup') ?? [])];
  }

  private addGroups(manager: QZ_GroupManager, ids: Map<string, string>, into: string): QZ_Group[] {
    const elements = new Map(this.groupElements.map((element) => [element.id, element]));
    // A group that is pasted into itself only gets new members.
    if (elements.delete(into)) ids.set(into, into);
    const groups = [...elements.keys()].map((old) => manager.ensureGroup(ids.get(old) ?? newIdFor(old, ids)));
    for (const [index, element] of [...elements.values()].entries()) {
      const group = groups[index] as QZ_Group;
      applyGroup(element, group);
      group.parent = ids.get(group.parent) ?? into;
      group.primary = false;
    }
    return groups;
  }
}

function* renewAll(components: readonly QZ_Component[], ids: Map<string, string>): InSteps<void> {
  for (const component of components) {
    renewIds(component, ids);
    yield;
  }
  for (const component of components) {
    renewReferences(component, ids);
    yield;
  }
}

/** Two joined shapes take their connector along. */
function* writeItems(items: readonly Owner[], page: QZ_Page, write: typeof writeCopied): InSteps<string> {
  const { groupManager, connections, changes } = page;
  const isCopied = (gid: string) => groupManager.withParents(gid).some((group) => items.includes(group));
  const connectors = connections.between(groupManager.componentsOf(items));
  const components = groupManager.componentsOf([...items, ...connectors]);
  const inGroups = new Set(components.filter(({ GROUPID }) => isCopied(GROUPID)));
  const groups = groupManager.groups.filter(({ GROUPID }) => isCopied(GROUPID)).map((group) => writeGroup(group, !isCopied(group.parent)));
  const textOf = (component: QZ_Component) => write(component, inGroups.has(component));
  const wasPreviewing = isPreviewing();
  let texts: string[] = [];
  for (const component of components) {
    texts.push(textOf(component));
    yield;
    if (page.changes === changes && isPreviewing() === wasPreviewing) continue;
    // Somebody moves them meanwhile: those that were written already would lie apart from the others.
    texts = withoutPreview(() => components.map(textOf));
    break;
  }
  return `${texts.join('')}<qzGroupList>${groups.join('')}</qzGroupList>`;
}
