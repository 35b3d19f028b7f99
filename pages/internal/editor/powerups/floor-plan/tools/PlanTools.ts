/*
 * Connects the buttons, keys and property panel of a floor plan with its stage. Buttons and
 * letters for the tools both go through `pick`, which ends what is in progress and begins a newly
 * made mode. Whether a tool is in use is judged by the stage's own mode, so a mode that ends
 * itself, as placing a label does, releases its button too. The stage is looked up through the
 * plan at each use, because it may not exist yet or may have been replaced.
 */
import './plan-tools.css';
import { html } from 'lit';
import { type IconName, icon } from '#common/icons.ts';
import type { Box, Point } from '#common/utils/geometry.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { OPENINGS } from '#contract/powerups/floor-plan/library.ts';
import { unitOf } from '#contract/powerups/floor-plan/units.ts';
import { type FloorPlan, isBlank, isHinged, isOpening, type Stamp } from '#contract/powerups/floor-plan.ts';
import { openFramePalette } from '#editor/components/base/library-frame.ts';
import type { Scene } from '#stage/Scene.ts';
import { spotBeside } from '../../stage/placing.ts';
import type { Filling } from '../../stage/StageWindow.ts';
import type { QZ_FloorPlan_ID } from '../QZ_FloorPlan_ID.ts';
import { LabelTool } from './LabelTool.ts';
import { MeasureTool } from './MeasureTool.ts';
import { miniBar } from './mini-bar.ts';
import { OpeningTool } from './OpeningTool.ts';
import type { PlanStage, PlanTool } from './PlanTool.ts';
import { planPartTitle, planProperties } from './properties.ts';
import { RoomTool } from './RoomTool.ts';

interface ToolLook {
  readonly label: string;
  readonly letter: string;
  readonly icon: IconName;
}

/**
 * Each entry becomes a button and a key. A new one also needs its branch in `make`, which treats
 * names it does not single out as openings.
 */
const TOOLS = {
  room: { label: 'Draw rooms', letter: 'r', icon: 'square-plus' },
  measure: { label: 'Measure', letter: 'm', icon: 'ruler' },
  door: { label: 'Doors', letter: 'd', icon: 'door' },
  window: { label: 'Windows', letter: 'w', icon: 'window' },
  label: { label: 'Label', letter: 't', icon: 'letter-t' },
} as const satisfies Record<string, ToolLook>;

export type ToolName = keyof typeof TOOLS;

/** What a floor plan brings into the parts around its stage. */
export class PlanTools implements Filling {
  readonly label = 'Floor plan tools';
  readonly placesItself = true;
  /**
   * Stays set after the mode has ended, so ask `tool` for what is in use: it compares this mode
   * with the one on the stage.
   */
  private taken: { readonly name: ToolName; readonly mode: PlanTool } | undefined;
  /** What a new room is: the type that was chosen last. */
  private lastRoomType = 'other';

  constructor(private readonly plan: QZ_FloorPlan_ID) {}

  /** Takes the tool for rooms in an empty plan, so that the user can draw at once. */
  begin(): void {
    const { document } = this.plan;
    if (!document || !isBlank(document)) return;
    this.pick('room');
    display_ActionIndicator('Drag on the grid to draw your first room');
  }

  /** The one in use; without one, things are selected and moved. */
  get tool(): ToolName | undefined {
    const { taken } = this;
    return taken && this.stage?.mode === taken.mode ? taken.name : undefined;
  }

  /** Takes up a tool, or puts it away when it is the present one. */
  pick(name?: ToolName): void {
    // `tool` has to be read before `endMode`. Afterwards it would be undefined, and picking the
    // present tool would start it again instead of putting it away.
    const { stage, tool } = this;
    if (!stage) return;
    stage.writing.end();
    stage.selection.select([]);
    stage.endMode();
    if (name && name !== tool) {
      this.taken = { name, mode: this.make(name, stage) };
      stage.begin(this.taken.mode);
    }
    stage.focus();
  }

  tools(): unknown {
    const { tool } = this;
    const button = ({ label, letter, icon: sign }: ToolLook, isPresent: boolean, pick: () => void) =>
      html`<button class="qz-tool" aria-label="${label} (${letter.toUpperCase()})" aria-pressed=${isPresent} @click=${pick}>${icon(sign)}</button>`;
    return [
      button({ label: 'Select', letter: 'v', icon: 'pointer' }, !tool, () => this.pick()),
      Object.entries(TOOLS).map(([name, look]) => button(look, name === tool, () => this.pick(name as ToolName))),
      html`<button class="qz-tool" aria-label="Furniture (F)" aria-haspopup="dialog" @click=${() => this.openFurniture()}>${icon('armchair')}</button>`,
    ];
  }

  /** Opens the furniture in the library beside the board; in focus mode, in a drawer over the plan. */
  async openFurniture(): Promise<void> {
    const { plan, stage } = this;
    if (!stage || !plan.presence.isFocused) return openFramePalette(plan as never, true);
    this.pick();
    const [library, { openStampDrawer }] = await Promise.all([plan.loadLibrary(), import('./StampDrawer.ts')]);
    // Looked up by its label, which must match the one written in `tools`.
    const anchor = document.querySelector<HTMLElement>('[aria-label="Furniture (F)"]');
    // The stage may have closed or changed while the library and the drawer were loading; then
    // nothing opens.
    if (anchor && plan.stage === stage) openStampDrawer(plan, stage, library, anchor);
  }

  /** The letters of the tools. What is selected has some of its own. */
  get keys(): NonNullable<Scene<FloorPlan>['keys']> {
    const { plan } = this;
    // A function, because `openFloorPlan` reads `keys` before the stage is there. The selection is
    // thus looked up when a key is pressed.
    const ids = () => this.stage?.selection.ids ?? [];
    // Tells whether at least one selected item fits. Rooms and labels are not among the items, so
    // they do not count.
    const has = (fits: (asset: string) => boolean) => plan.document?.items.some(({ id, asset }) => ids().includes(id) && fits(asset));
    return {
      ...Object.fromEntries(Object.entries(TOOLS).map(([name, { letter }]) => [letter, () => this.pick(name as ToolName)])),
      v: () => this.pick(),
      f: () => this.openFurniture(),
      // Must stay after the spread, whose own "r" it replaces. With a sofa selected it rotates the
      // selection; with nothing or just a door selected it takes the room tool.
      r: () => (has((asset) => !isOpening(asset)) ? plan.change('rotate', { ids: ids() }) : this.pick('room')),
      h: () => has(isHinged) && plan.change('hinge', { ids: ids() }),
    };
  }

  bar(): unknown {
    const { stage, plan } = this;
    return stage && miniBar(plan, stage, (type) => (this.lastRoomType = type));
  }

  properties(): unknown {
    return this.stage && planProperties(this.plan, this.stage);
  }

  propertiesTitle(): readonly [string, string] {
    const [id, other] = this.stage?.selection.ids ?? [];
    // Several selected parts have no common title, so they are passed on as undefined, just like
    // an empty selection.
    return planPartTitle(this.plan, other === undefined ? id : undefined);
  }

  /** Places the properties beside what is selected, level with its upper edge. */
  placeProperties(panel: Readonly<Box>, band: Readonly<Box>): Point | undefined {
    const { stage } = this;
    const { box } = stage?.selection ?? {};
    return stage && box && spotBeside(stage.view.boxInWindow(box), panel, band);
  }

  private get stage(): PlanStage | undefined {
    return this.plan.stage;
  }

  private make(name: ToolName, stage: PlanStage): PlanTool {
    // Read at each call, so a change of units reaches a tool that is already in use. The room type
    // is passed as a function for the same reason.
    const unit = () => unitOf(this.plan.units);
    if (name === 'room') return new RoomTool(stage, { type: () => this.lastRoomType, unit });
    if (name === 'measure') return new MeasureTool(stage, unit);
    if (name === 'label') return new LabelTool(stage);
    // "door" looks for "door-single" and "window" for "window-single". `OPENINGS` must hold both,
    // since the cast silences the check for undefined.
    const stamp = OPENINGS.find(({ key }) => key === `${name}-single`) as Stamp;
    return new OpeningTool(stage, () => stamp);
  }
}
