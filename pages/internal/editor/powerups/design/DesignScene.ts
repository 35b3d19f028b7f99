/*
 * Shows one page of a design on a stage, and answers the stage's questions about what lies where.
 * `show` takes a document, keeps its own arranged copy of the page and passes the drawing on to a
 * `PageDrawing`. Finding, picking and listing read that copy through an index of things, which is
 * built on first use and dropped at the next `show`. Elements that share a `g` also appear as one
 * group, which exists in the index but not in the page. `recordOf` and `copy` read the document
 * they are given instead, so that heights and routes worked out for the screen stay out of their
 * answers.
 */
import type { IconName } from '#common/icons.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { keyTable } from '#common/widgets/command.ts';
import {
  chosenElements,
  type DesignDocument,
  type DesignElement,
  type DesignPage,
  designChanges,
  groupId,
  labelsOf,
  pageOf,
  routeConnector,
  scaleElement,
} from '#contract/powerups/design.ts';
import { boxAround, holdsPoint, turned, uprightBox } from '#stage/boxes.ts';
import { clipTags } from '#stage/clip-tags.ts';
import type { Placement, Press, Scene, SceneMode, Thing, Words } from '#stage/Scene.ts';
import type { Stage } from '#stage/Stage.ts';
import { type Side, sides } from '#stage/sides.ts';
import { DesignCropping } from './DesignCropping.ts';
import { arrangedPage } from './drawing/page.ts';
import { SHAPES } from './drawing/shapes.ts';
import { fitTextHeights, layoutText, textHeight } from './drawing/text/layout.ts';
import { fittedTextBox, growthOf } from './growing.ts';
import { lettering } from './lettering.ts';
import { designLookCommands } from './look-commands.ts';

/** What draws a page without the element that is being written, and single elements of it. */
export interface PageDrawing {
  draw(page: DesignPage | undefined, skip: ReadonlySet<string>): void;
  drawSome(elements: readonly DesignElement[]): void;
  elementOf(id: string): SVGElement | null;
}

/** A double click shows their properties, as there is nothing else to do inside them. */
const hasSettings: ReadonlySet<string> = new Set(['chart', 'icon', 'table', 'qr', 'map']);

/**
 * An edge is written with its letter doubled and a corner with two different ones, so 'NW' stays
 * and 'WW' goes.
 */
const corners = sides.filter((side) => side[0] !== side[1]);

/**
 * Without upper and lower handles, since the height of a text follows from its words. The four
 * corners have to come first: `thingOf` cuts the list after them for curved text.
 */
const textSides: readonly Side[] = ['NW', 'NE', 'SE', 'SW', 'WW', 'EE'];

/** The page of a design as a stage sees it: elements, and the groups that they form. */
export class DesignScene implements Scene<DesignDocument> {
  readonly clipTag = clipTags.QZ_Design_ID;
  readonly snapsAtOnce = true;
  /** The handles at the sides of something small would lie on those at its corners. */
  readonly sidesOf = (width: number, height: number) => (Math.min(width, height) < 40 ? corners : sides);
  /**
   * Id of the text that is being written. `show` leaves it out of what is drawn, while finding and
   * picking still know it.
   */
  written: string | undefined;
  pasteOther?: (data: DataTransfer | null) => boolean;
  /** Asks the user for the picture of an empty slot. */
  fillSlot?: (id: string) => void;
  /** Begins a new text. */
  addText?: () => void;
  /**
   * `t` comes after the look commands and so wins over one with the same key. `addText` is looked
   * up at the key press, so it may be set later.
   */
  readonly keys = { ...keyTable<Stage<DesignDocument>>(Object.values(designLookCommands)), t: () => this.addText?.() };
  press?: (event: PointerEvent, at: Point, stage: Stage<DesignDocument>, written?: string) => Press | undefined;
  private page: DesignPage | undefined;
  private index: { readonly things: Map<string, Thing>; readonly top: readonly Thing[] } | undefined;

  constructor(
    private readonly drawing: PageDrawing,
    readonly edits: typeof designChanges = designChanges,
  ) {}

  get ground(): Box {
    // Without a page the ground is 1 × 1, so its sides are not zero.
    return { x: 0, y: 0, width: this.page?.w ?? 1, height: this.page?.h ?? 1 };
  }

  /**
   * With ids, the elements named are drawn anew and the others at most moved. This presumes that
   * the same page showed before, as the pages are not compared. Without ids, or when there was no
   * page yet, everything is drawn.
   */
  show(document: DesignDocument, ids?: readonly string[]): void {
    const page = pageOf(document);
    this.index = undefined;
    if (page && this.page && ids) {
      this.drawing.drawSome(this.arrange(page, new Set(ids)));
    } else {
      this.page = page && arrangedPage(page);
      this.drawing.draw(page, new Set(this.written === undefined ? [] : [this.written]));
    }
  }

  /** Brings these elements to their place on the page, and answers those that show. */
  private arrange(page: DesignPage, ids: ReadonlySet<string>): DesignElement[] {
    // Taken before `this.page` is replaced below, as it holds the heights and routes that were
    // worked out for the previous state.
    const before = new Map(this.elements.map((element) => [element.id, element]));
    // What is only moved is not drawn anew, but its connectors go where it is now.
    const placed = (element: DesignElement): DesignElement => {
      const { x, y } = element;
      const old = before.get(element.id) ?? element;
      // An unnamed connector keeps its earlier route, whatever its record says. Anything else
      // keeps its arranged form and takes just x and y from the record: an old text at x 10 with a
      // fitted height of 58 and a record at x 30 ends up at x 30, still 58 high.
      return isConnector(element) || (old.x === x && old.y === y) ? old : { ...old, x, y };
    };
    // Fitting and routing write into the elements, so the named ones are cloned to leave the
    // document untouched.
    const els = page.els.map((element) => (ids.has(element.id) ? structuredClone(element) : placed(element)));
    const changed = els.filter(({ id }) => ids.has(id));
    // `changed` holds the same objects as `els`, so the heights fitted next show up in this page
    // too. Connectors are routed last, when the boxes they may end at have their new places and
    // heights.
    this.page = { ...page, els };
    fitTextHeights({ els: changed });
    for (const element of changed) if (element.type === 'line') routeConnector(element, this.page);
    return changed.filter(({ id, hidden }) => !hidden && id !== this.written);
  }

  find(id: string): Thing | undefined {
    return this.things.get(id);
  }

  childrenOf(id?: string): readonly Thing[] {
    if (id === undefined) return this.listed.top;
    // Members carry the raw `g`, whereas a group is known to the stage by `groupId(g)`, hence the
    // conversion before comparing.
    return this.elements.filter(({ g }) => g !== undefined && groupId(g) === id).flatMap((element) => this.find(element.id) ?? []);
  }

  pick(point: Point, tolerance: number, group?: string): readonly Thing[] {
    // The plate behind a text extends its reach by the padding: a tolerance of 4 and a pad of 10
    // catch points up to 14 away.
    const plateOf = (element: DesignElement) => (element.type === 'text' ? (element.bg?.pad ?? 0) : 0);
    const isReached = ({ g, hidden }: DesignElement) => !hidden && (group === undefined || (g !== undefined && groupId(g) === group));
    // Later elements lie above earlier ones, so the search runs from the end to find the topmost.
    // Locked elements are hit as well; hidden ones are not.
    const hit = this.elements.findLast((element) => isReached(element) && holdsPoint(boxOf(element), point, tolerance + plateOf(element)));
    // Ordered from outside in, the group before the element. A miss gives an empty list.
    return hit ? [hit.g && groupId(hit.g), hit.id].flatMap((id) => (id && this.find(id)) || []) : [];
  }

  elementOf(id: string): SVGElement | null {
    return this.drawing.elementOf(id);
  }

  /** Connectors go where their ends do, and the words on a box of a diagram with that. */
  attachedTo(ids: readonly string[]): readonly string[] {
    const moving = new Set(ids);
    const labels = labelsOf(this.elements);
    const isAttached = (end?: string) => end !== undefined && moving.has(end);
    return this.elements.flatMap((element) => {
      if (element.type === 'line') return isAttached(element.from) || isAttached(element.to) ? element.id : [];
      // A label that is itself among the moving ones is left out here, so that it isn't reported a
      // second time.
      return isAttached(labels.get(element)?.id) && !moving.has(element.id) ? element.id : [];
    });
  }

  holderOf(id: string): string | undefined {
    return [...labelsOf(this.elements)].find(([label]) => label.id === id)?.[1].id;
  }

  recordOf(document: DesignDocument, id: string): object | undefined {
    return pageOf(document)?.els.find((element) => element.id === id);
  }

  copy(document: DesignDocument, ids: readonly string[]): object {
    return { els: chosenElements(pageOf(document)?.els ?? [], ids) };
  }

  /**
   * Fits the height of a text to its words once its letters are scaled and its lines are wrapped
   * at the new width. A placement of unchanged size, a curved text and other elements pass through
   * as they are.
   */
  settle(placement: Placement, isAlone: boolean): Placement {
    const element = this.elementAt(placement.id);
    const isMoved = placement.width === element?.w && placement.height === element.h;
    if (element?.type !== 'text' || element.curve || isMoved) return placement;
    const text = structuredClone(element);
    scaleElement(text, placement.scale);
    const height = textHeight({ ...text, w: placement.width });
    const growth = height - placement.height;
    const way = turned({ x: 0, y: isAlone ? growth / 2 : 0 }, placement.angle);
    // Alone, a text keeps its upper edge; among several it keeps its centre. Growing from 100 to
    // 120 at angle 0 gives a growth of 20: alone, y changes by 10 - 10 = 0, otherwise by -10. The
    // offset is turned by the angle because a box turns around its centre, which shifts as the
    // height changes.
    return { ...placement, x: placement.x + way.x, y: placement.y + way.y - growth / 2, height };
  }

  wordsOf(id: string): Words | undefined {
    const { page } = this;
    const element = this.elementAt(id);
    if (element?.type !== 'text' || !page) return undefined;
    const growth = growthOf(element, page.w);
    const style = [lettering(element, layoutText(element).indent), growth?.style].filter(Boolean).join('; ');
    return { text: element.text, style, fieldsOf: (text) => fittedTextBox(element, text, page.w) };
  }

  open(id: string, stage: Stage<DesignDocument>): SceneMode | undefined {
    const element = this.elementAt(id);
    if (element?.type !== 'image') {
      if (element && hasSettings.has(element.type)) stage.showProperties();
      return undefined;
    }
    if (!element.src) this.fillSlot?.(id);
    // The cropping gets a function instead of the element, because `show` may replace the element
    // object while the mode lasts.
    return element.src && element.fit !== 'contain' ? new DesignCropping(stage, id, () => this.elementAt(id)) : undefined;
  }

  elementAt(id: string): DesignElement | undefined {
    return this.elements.find((element) => element.id === id);
  }

  private get elements(): readonly DesignElement[] {
    return this.page?.els ?? [];
  }

  private get things(): ReadonlyMap<string, Thing> {
    return this.listed.things;
  }

  private get listed() {
    this.index ??= listThings(this.elements);
    return this.index;
  }
}

/** A group lies where its topmost member does. */
function listThings(elements: readonly DesignElement[]) {
  const things = new Map<string, Thing>();
  const members = new Map<string, Thing[]>();
  for (const element of elements) {
    const thing = thingOf(element);
    things.set(element.id, thing);
    // Members are gathered in page order, so the last one in each list is the topmost.
    if (element.g) members.set(element.g, [...(members.get(element.g) ?? []), thing]);
  }
  const top = elements.flatMap(({ id, g }) => {
    if (!g) return things.get(id) ?? [];
    const inside = members.get(g) ?? [];
    // Lets a group appear once, at its last member: a, b (in g1), c, d (in g1) become a, c, group.
    if (inside.at(-1)?.id !== id) return [];
    const group: Thing = {
      id: groupId(g),
      label: 'Group',
      icon: 'folder',
      isGroup: true,
      isNameless: true,
      ...boxAround(inside.map(uprightBox)),
      angle: 0,
      isHidden: inside.every(({ isHidden }) => isHidden),
      isLocked: inside.every(({ isLocked }) => isLocked),
    };
    // Makes `find` answer groups too, under the same id that members name as their parent.
    things.set(group.id, group);
    return group;
  });
  return { things, top };
}

/**
 * One attached end is enough; a line with two free ends counts as an ordinary element and moves by
 * its own x and y.
 */
const isConnector = (element: DesignElement) => element.type === 'line' && (element.from !== undefined || element.to !== undefined);

const boxOf = ({ x, y, w, h, rot = 0 }: DesignElement) => ({ x, y, width: w, height: h, angle: rot });

/**
 * Optional keys are added only where they apply, so an empty name or a missing group leaves no key
 * behind. A line gets handles at its two ends alone.
 */
function thingOf(element: DesignElement): Thing {
  const { id, type, g, name, hidden = false, lock = false } = element;
  return {
    id,
    label: type === 'shape' ? (SHAPES[element.shape]?.label ?? TYPE_LABELS.shape) : TYPE_LABELS[type],
    kind: type,
    icon: icons[type],
    ...boxOf(element),
    isHidden: hidden,
    isLocked: lock,
    ...(name && { name }),
    ...(g && { parent: groupId(g) }),
    ...(type === 'line' && { isLine: true, sides: ['WW', 'EE'], isBound: isConnector(element) }),
    ...(type === 'text' && { words: element.text, isScaled: true, sides: element.curve ? textSides.slice(0, 4) : textSides }),
  };
}

/** What the parts of a design are called. */
export const TYPE_LABELS: Readonly<Record<DesignElement['type'], string>> = {
  text: 'Text',
  shape: 'Shape',
  image: 'Picture',
  line: 'Line',
  icon: 'Icon',
  chart: 'Chart',
  table: 'Table',
  qr: 'QR code',
  map: 'Map',
  clip: 'Recording',
};
/**
 * Being a full record over the element types, this fails to compile until a new type has its icon,
 * as `TYPE_LABELS` does for its label.
 */
const icons: Readonly<Record<DesignElement['type'], IconName>> = {
  text: 'letter-t',
  shape: 'shape',
  image: 'photo',
  line: 'line',
  icon: 'star',
  chart: 'chart-bar',
  table: 'table',
  qr: 'grid-dots',
  map: 'world',
  clip: 'video',
};
