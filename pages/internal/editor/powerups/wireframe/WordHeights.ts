import type { LookSpec, Wireframe } from '#contract/powerups/wireframe.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '#editor/model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import type { WireframeNodes } from './document/blocks.ts';
import { grownByFont } from './document/late-fonts.ts';
import type { WireframeScreen } from './document/screen.ts';
import { deviceOr } from './drawing/devices.ts';
import { look } from './drawing/looks/themes.ts';
import { METRICS, onMetrics } from './drawing/words/measure.ts';
import { type Places, placesBelow, placesInLook } from './layout/new-letters.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** The properties of a frame that say in which letters its words are drawn. */
const ofLetters = ['fontType', 'isGoogleFontUsed', 'wireTheme'];

/** How soon after a font the places come that somebody else's window has made for it, in milliseconds. */
const burst = 1000;

/** Gives the widgets of a frame the room that their words need in its font. */
export class WordHeights {
  /** The font for whose letters this window makes room. What a co-editor chooses is fitted there, and once. */
  private family = '';
  /** The screen before it got a font whose letters had not come yet, and the places that were guessed for these. */
  private guessed: { readonly screen: WireframeScreen; readonly look: LookSpec; readonly places: Places } | undefined;
  /** Where all stood when a font of somebody else came that had to yield to one of this window. */
  private outlasting: { readonly family: string; readonly places: Places; readonly until: number } | undefined;

  constructor(private readonly frame: QZ_Wireframe_ID) {}

  /** Follows the fonts that come while the frame shows. */
  start(signal: AbortSignal): void {
    this.family = this.present;
    onMetrics((family) => this.take(family), signal);
  }

  /** The frame has other letters in the step under way. A document that came along has the heights for them. */
  followLook(changed: ReadonlySet<string>, before: Readonly<Record<string, unknown>>): void {
    if (!ofLetters.some((name) => changed.has(name))) return;
    const { frame } = this;
    this.family = this.present;
    this.guessed = undefined;
    if (!frame.document || changed.has('wireframeData')) return;
    const former = frame.lookWith(before);
    const screen = this.screenOf(frame.document);
    const places = placesInLook(screen, former);
    if (!METRICS.has(this.family)) this.guessed = { screen, look: former, places };
    this.store(places);
  }

  /** The frame shows. A font that was taken back before its letters came, and then brought back, has them now. */
  followDrawing(): void {
    const { present } = this;
    if (this.guessed && this.family === present && METRICS.has(present)) queueMicrotask(() => this.guessed && this.take(present));
  }

  /** Of two fonts that were chosen at once, one stays, and so do the places for it: those for the other one come right after that. */
  followOthers(name: string): void {
    const { document } = this.frame;
    const now = performance.now();
    if (ofLetters.includes(name) && document) {
      this.outlasting = { family: this.present, places: placesOf(document.nodes), until: now + burst };
    } else if (name === 'wireframeData' && this.outlasting) {
      const { family, places, until } = this.outlasting;
      this.outlasting = undefined;
      if (now < until && family === this.present) queueMicrotask(() => this.joined(() => this.store(places)));
    }
  }

  /** The screen with the size that it has without long content. */
  private screenOf(document: Wireframe): WireframeScreen {
    const screen = this.frame.arranged(document);
    return this.frame.getSizeMode() === 'scroll' ? { ...screen, size: screen.frame ?? deviceOr(screen.device) } : screen;
  }

  private get present(): string {
    return look(this.frame.wireLook).metricFont ?? '';
  }

  /** A font was measured. */
  private take(family: string): void {
    const { frame, guessed } = this;
    const { document, isReadonly, isBlank } = frame;
    if (!document || isReadonly || isBlank || (family === this.present && family !== this.family)) return;
    this.joined(() => {
      if (!guessed || family !== this.present) {
        const screen = this.screenOf(document);
        return this.store(placesBelow(screen, grownByFont(screen, family)));
      }
      this.guessed = undefined;
      this.store(this.corrected(guessed, document.nodes));
    }, family === this.present);
  }

  /** The places that the font would have given at once, where nobody has changed the guessed ones. */
  private corrected({ screen, look: former, places }: NonNullable<typeof this.guessed>, present: WireframeNodes): Places {
    const [right, before] = [placesInLook(screen, former), placesOf(screen.nodes)];
    const untouched = present.filter((node) => {
      const guess = { ...before[node.id], ...places[node.id] };
      return guess.y === node.y && guess.h === node.h && guess.w === node.w;
    });
    return Object.fromEntries(untouched.map(({ id }) => [id, { ...before[id], ...right[id] }]));
  }

  private store(places: Places): void {
    if (Object.keys(places).length > 0) this.frame.change('settle', { places });
  }

  /** One undo takes back a font with all that it has changed, however late that was. Without such a step there is nothing to undo. */
  private joined(change: () => void, isOfPresent = true): void {
    const { undo = [], redo = [] } = this.frame.onPage ?? {};
    const [last, later] = [undo.at(-1), [...redo]];
    change();
    if (undo.at(-1) === last) return;
    const added = undo.pop() as QZ_UndoDAO;
    redo.push(...later);
    const isOfFont = (entry: QZ_UndoDAO): boolean =>
      entry instanceof QZ_MetaUndo
        ? entry.metaObj.some(isOfFont)
        : entry instanceof QZ_PropUndo && entry.obj === this.frame && ofLetters.includes(entry.name);
    const index = isOfPresent ? undo.findLastIndex(isOfFont) : -1;
    const step = undo[index];
    if (step instanceof QZ_MetaUndo) step.add(added);
    else if (step) undo[index] = new QZ_MetaUndo([step, added]);
  }
}

const placesOf = (nodes: WireframeNodes): Places => Object.fromEntries(nodes.map(({ id, x, y, w, h }) => [id, { x, y, w, h }]));
