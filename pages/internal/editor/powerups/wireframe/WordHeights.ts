import type { LookSpec } from '#contract/powerups/wireframe.ts';
import { QZ_MetaUndo } from '#editor/model/undo/QZ_MetaUndo.ts';
import { QZ_PropUndo } from '#editor/model/undo/QZ_PropUndo.ts';
import type { QZ_UndoDAO } from '#editor/model/undo/QZ_UndoDAO.ts';
import type { WireframeNodes } from './document/blocks.ts';
import { grownByFont, type Heights, heightsInLook } from './document/late-fonts.ts';
import { look } from './drawing/looks/themes.ts';
import { METRICS, onMetrics } from './drawing/words/measure.ts';
import type { QZ_Wireframe_ID } from './QZ_Wireframe_ID.ts';

/** The properties of a frame that say in which letters its words are drawn. */
const ofLetters = ['fontType', 'isGoogleFontUsed', 'wireTheme'];

/** Keeps the widgets of a frame as high as their words need in the font of the frame. */
export class WordHeights {
  /** The font for whose letters this window makes room. What a co-editor chooses is fitted there, and once. */
  private family = '';
  /** The screen before it got a font whose letters had not come yet: until then its heights are a guess. */
  private guessed: { readonly nodes: WireframeNodes; readonly look: LookSpec } | undefined;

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
    const { nodes } = frame.document;
    const former = frame.lookWith(before);
    if (!METRICS.has(this.family)) this.guessed = { nodes, look: former };
    this.store(heightsInLook(nodes, former, frame.wireLook));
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

  /** The heights that the font would have given at once, where nobody has changed the guessed ones. */
  private corrected({ nodes, look: former }: NonNullable<typeof this.guessed>, present: WireframeNodes): Heights {
    const { wireLook } = this.frame;
    const [guess, right] = [heightsInLook(nodes, former, wireLook, { noMetrics: true }), heightsInLook(nodes, former, wireLook)];
    const before = Object.fromEntries(nodes.map(({ id, h }) => [id, h]));
    const heights = present.flatMap(({ id, h }) => (h === (guess[id] ?? before[id]) ? [[id, right[id] ?? h] as const] : []));
    return Object.fromEntries(heights);
  }

  private store(heights: Heights): void {
    if (Object.keys(heights).length > 0) this.frame.change('setheights', { heights });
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
