import type { LookSpec } from '#contract/powerups/wireframe.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '#editor/model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import type { WireframeNodes } from './document/blocks.ts';
import { grownByFont } from './document/late-fonts.ts';
import type { WireframeScreen } from './document/screen.ts';
import { deviceOr } from './drawing/devices.ts';
import { look } from './drawing/looks/themes.ts';
import { METRICS, onMetrics } from './drawing/words/measure.ts';
import { type Places, placesInLook } from './layout/new-letters.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** The properties of a frame that say in which letters its words are drawn. */
const ofLetters = ['fontType', 'isGoogleFontUsed', 'wireTheme'];

/** Gives the widgets of a frame the room that their words need in its font. */
export class WordHeights {
  /** The font for whose letters this window makes room. What a co-editor chooses is fitted there, and once. */
  private family = '';
  /** The screen before it got a font whose letters had not come yet, and the places that were guessed for these. */
  private guessed: { readonly screen: WireframeScreen; readonly look: LookSpec; readonly places: Places } | undefined;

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
    const arranged = frame.arranged(frame.document);
    const screen = frame.getSizeMode() === 'scroll' ? { ...arranged, size: arranged.frame ?? deviceOr(arranged.device) } : arranged;
    const places = placesInLook(screen, former);
    if (!METRICS.has(this.family)) this.guessed = { screen, look: former, places };
    this.store(places);
  }

  private get present(): string {
    return look(this.frame.wireLook).metricFont ?? '';
  }

  /** A font was measured. */
  private take(family: string): void {
    const { frame, guessed } = this;
    const { document, isReadonly, isBlank, onPage } = frame;
    if (!document || isReadonly || isBlank || (family === this.present && family !== this.family)) return;
    const undo = onPage?.undo ?? [];
    const last = undo.at(-1);
    if (guessed && family === this.present) {
      this.guessed = undefined;
      this.store(this.corrected(guessed, document.nodes));
    } else {
      this.store(grownByFont(frame.arranged(document), family));
    }
    if (undo.at(-1) === last) return;
    const added = undo.pop() as QZ_UndoDAO;
    if (family === this.present) this.join(undo, added);
  }

  /** The places that the font would have given at once, where nobody has changed the guessed ones. */
  private corrected({ screen, look: former, places }: NonNullable<typeof this.guessed>, present: WireframeNodes): Places {
    const right = placesInLook(screen, former);
    const before = new Map(screen.nodes.map(({ id, y, h }) => [id, { y, h }]));
    const untouched = present.filter(({ id, y, h }) => {
      const guess = { ...before.get(id), ...places[id] };
      return guess.y === y && guess.h === h;
    });
    return Object.fromEntries(untouched.map(({ id }) => [id, { ...before.get(id), ...right[id] }]));
  }

  private store(places: Places): void {
    if (Object.keys(places).length > 0) this.frame.change('settle', { places });
  }

  /** One undo takes back a font with all that it has changed, however late that was. Without such a step there is nothing to undo. */
  private join(undo: QZ_UndoDAO[], added: QZ_UndoDAO): void {
    const isOfFont = (entry: QZ_UndoDAO): boolean =>
      entry instanceof QZ_MetaUndo
        ? entry.metaObj.some(isOfFont)
        : entry instanceof QZ_PropUndo && entry.obj === this.frame && ofLetters.includes(entry.name);
    const index = undo.findLastIndex(isOfFont);
    const step = undo[index];
    if (step instanceof QZ_MetaUndo) step.add(added);
    else if (step) undo[index] = new QZ_MetaUndo([step, added]);
  }
}
