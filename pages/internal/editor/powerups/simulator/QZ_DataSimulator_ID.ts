/*
 * Shows a stored simulation spec as a board component whose parameters can be turned, played and
 * exported. The document holds the model, while the trial holds what this window tries out, such
 * as turned values and the step; content lets the trial follow the spec before each drawing.
 * Turning stays local until onCommit, which stores the value where editing is allowed. New models
 * from the AI or a loader all arrive through take, which replaces the spec as one edit.
 */
import type { Answered } from '#contract/ai/answers.ts';
import './simulator.css';
import { html } from 'lit';
import { fontFamilyOf, isFontThere } from '#common/fonts/local-fonts.ts';
import { openMenu } from '#common/widgets/menu.ts';
import { alert } from '#common/widgets/questions.ts';
import { decoded } from '#contract/decoded.ts';
import { isRecord, recordsIn } from '#contract/plain-data.ts';
import type { Parameter } from '#contract/powerups/simulator/model.ts';
import { findPoints, readSimulation, type Simulation, simulationChanges, simulationForm } from '#contract/powerups/simulator.ts';
import { QZ_ChangeManager } from '#editor/model/QZ_ChangeManager.ts';
import { askingToolbar } from '../../components/base/converting.ts';
import { closeToolbarOf, readGenerated } from '../../components/base/GeneratingToolbar.ts';
import { withProperties } from '../../components/base/kind.ts';
import { powerUpFont } from '../base/PowerUp.ts';
import { downloadText } from '../base/PowerUpToolbar.ts';
import { TITLEBAR } from '../base/TitleBar.ts';
import { TitledPowerUp } from '../base/TitledPowerUp.ts';
import { viewerTools } from '../base/viewer-tools.ts';
import type { ChartTheme } from './charts.ts';
import type { Range, Turning } from './controls.ts';
import { drawSimulator } from './draw-simulator.ts';
import { RunPlayer } from './RunPlayer.ts';
import { SimulatorCards } from './SimulatorCards.ts';
import { Trial } from './Trial.ts';
import type { ShownSimulation } from './values.ts';

export { QZ_DataSimulator_IDQuickSettings, QZ_DataSimulator_IDSettings } from './panels.ts';

/**
 * The title bar is added to the height, so 720 pixels remain for the simulation.
 */
const simulator = { text: '', simulatorData: '', esize: { width: 1080, height: 720 + TITLEBAR } };

/** A model that runs while its user turns its knobs. */
export class QZ_DataSimulator_ID
  extends withProperties(TitledPowerUp<Simulation, typeof simulationChanges>, simulator, powerUpFont())
  implements Turning
{
  override readonly kindTitle = 'Data simulator';
  override readonly kindIcon = 'activity';
  override readonly takesArrows = false;
  readonly mergedTexts = ['simulatorData'] as const;
  readonly changes = simulationChanges;
  protected override readonly form = simulationForm;
  protected override readonly hasPictures = true;
  readonly generating = {
    noun: 'simulation',
    hint: 'Describe a system to simulate (e.g. SaaS growth with churn)',
    changeHint: 'Prompt to modify current simulation',
  };
  readonly trial = new Trial();
  readonly cards = new SimulatorCards(this);
  /**
   * The player only reports steps. Showing them goes through goToStep, which sets the trial and
   * redraws.
   */
  readonly player = new RunPlayer((step) => this.goToStep(step));
  /** What the AI is doing here. */
  busy = '';

  override get hasOwnColors(): boolean {
    return this.look.theme === 'dark';
  }

  protected read(value: unknown): Simulation {
    return readSimulation(value);
  }

  /**
   * The user's own text wins over the title of the model. That title comes from generated data, so
   * it may be something other than a string and is then passed over.
   */
  override getFrameTitle(): string {
    const title = this.document?.spec?.title;
    return this.text || (typeof title === 'string' && title) || this.kindTitle;
  }

  /**
   * Any theme but dark counts as light. The scale is relative to a font size of 14, so 21 gives
   * 1.5.
   */
  get look(): { readonly theme: ChartTheme; readonly scale: number; readonly family: string } {
    const theme = this.document?.settings.theme === 'dark' ? 'dark' : 'light';
    return { theme, scale: this.fontSize / 14, family: fontFamilyOf(this) };
  }

  /** Pixels of the screen for one of the component. */
  get sharpness(): number {
    // A focused component is not drawn at the zoom of the board, so that zoom is left out.
    const zoom = this.presence.isFocused ? 1 : (this.editor?.SCALE ?? 1);
    // With two device pixels and a board zoom of 0.1 the product is 0.2, which is raised to 0.5. A
    // picture gets at least 2.
    return Math.max(this.isPicture ? 2 : 0.5, (globalThis.devicePixelRatio || 1) * zoom);
  }

  protected content(document: Simulation): unknown {
    // When another spec has come, the run stops and the cards are dropped before drawing, since
    // both belong to the model that was there.
    if (this.trial.follow(document.spec)) {
      this.player.pause();
      this.cards.clear();
    }
    // A font that has only just come wants other charts.
    const hasFont = isFontThere(this.look.family);
    // The getter makes a new object at each read, so the look is turned into a string that can be
    // compared by value.
    this.cards.dress(JSON.stringify([this.look, hasFont]));
    return html`${this.titleBar.draw(viewerTools(this, !document.spec, ({ currentTarget }) => this.showExports(currentTarget as HTMLElement)))}<div class="powerup-drawing">${drawSimulator(this, document)}</div>`;
  }

  /**
   * Cards are fitted after layout, when their places have a size.
   */
  override laidOut(): void {
    this.cards.fit();
  }

  /** Pictures wait for it, and for the drawing with what has come. */
  load(until: Promise<unknown>): Promise<void> {
    // The component may have left the page while this was loading, and then nothing is drawn. If
    // the loading fails, the returned promise fails with it.
    const drawn = until.then(() => {
      if (!this.ground.isConnected) return;
      this.redraw();
      this.redrawNow();
    });
    this.wait(drawn);
    return drawn;
  }

  override stopInteract(): void {
    this.cards.rest();
  }

  /**
   * The run and the cards have to end before the component leaves, or the player would go on
   * asking for redraws.
   */
  override leaveLayer(): void {
    this.player.pause();
    this.cards.clear();
    super.leaveLayer();
  }

  // What this window shows of it

  goToStep(step: number): void {
    this.trial.step = step;
    this.redraw();
  }

  togglePin(): void {
    this.trial.togglePin();
    this.redraw();
  }

  valueFor(id: string): number {
    return this.trial.valueFor(id);
  }

  rangeOf(parameter: Parameter): Range {
    return this.trial.rangeOf(parameter);
  }

  /**
   * Called while a knob moves. The value goes to the trial alone, so a long drag makes no change
   * to the document.
   */
  onLiveChange(id: string, value: number): void {
    this.trial.turn(id, value, true);
    this.redraw();
  }

  /** Stores a parameter that the user has turned. Viewers turn it for themselves. */
  onCommit(id: string, value: number): void {
    // Without a value held in the trial nothing was turned, and nothing is stored.
    if (!this.trial.isHeld(id)) return;
    if (this.isReadonly) this.trial.turn(id, value, false);
    else {
      // The trial lets go of its value first, so that from here on the stored one counts.
      this.trial.forget(id);
      this.change('setvalue', { id, value });
      // The next press may come before the next frame.
      this.trial.follow(this.document?.spec);
    }
    this.redraw();
  }

  override getPlace(): unknown {
    return this.trial.place;
  }

  override goToPlace(place: unknown): void {
    // The trial has to know the present model before it is given a place in it.
    this.trial.follow(this.document?.spec);
    this.trial.place = place;
    this.redraw();
  }

  // The model

  /** The title that the user writes is that of the model, and of its files. */
  override followEdit(changed: ReadonlySet<string>): void {
    super.followEdit(changed);
    const { text, document } = this;
    // The comparison avoids a change that would write the same title again, as when take has just
    // set the text from the spec. An emptied text leaves the title of the model alone.
    if (changed.has('text') && text && document?.spec && document.spec.title !== text) this.change('settitle', { title: text });
  }

  /** Puts another model here, as one step. */
  take(spec: Record<string, unknown>): void {
    if (this.isReadonly) return;
    // Read before the edit, because afterwards there is a spec in any case.
    const isFirst = !this.document?.spec;
    // Model, size and text change within one edit, so that one undo takes them back together.
    QZ_ChangeManager.edit([this], () => {
      this.change('loaddata', { spec });
      if (isFirst) this.showAll();
      if (typeof spec.title === 'string' && spec.title) this.text = spec.title;
    });
  }

  /** Grows until nothing has to be scrolled. */
  private showAll(): void {
    // The new model has to be in the page before its height can be measured.
    this.redrawNow();
    const cards = this.ground.querySelector('.sim-scroll');
    // Adds just what is hidden: 900 pixels of content in a view of 700 make a component of 760
    // pixels 960 high. It never shrinks.
    if (cards && cards.scrollHeight > cards.clientHeight) this.takeSize({ height: this.height + cards.scrollHeight - cards.clientHeight });
  }

  async begin(load: () => Promise<Record<string, unknown>>): Promise<void> {
    const spec = await load();
    // Asked only after loading, since a model may have come in the meantime, and that one is kept.
    if (!this.document?.spec) this.take(spec);
  }

  // Files

  get exports(): Record<string, () => Promise<unknown>> {
    return {
      Picture: () => this.exportImage(),
      PDF: () => this.export(async (files, shown) => files.printReport(this, shown, this.exportFilename('pdf'))),
      CSV: () => this.export((files, shown) => downloadText(files.csv(shown), this.exportFilename('csv'))),
      JSON: () => this.exportJSON(),
    };
  }

  /** The exports for viewers, who have no other tools than those in the title bar. */
  private showExports(button: HTMLElement): void {
    // The picture is taken out and the others keep their order: PDF, CSV, JSON.
    const { Picture: _, ...files } = this.exports;
    openMenu(
      button,
      Object.entries(files).map(([label, run]) => ({ label, run: () => void run() })),
    );
  }

  /** Made of the title, which is written in any language. */
  exportFilename(ending: string): string {
    const title = this.document?.spec?.title;
    const words = (typeof title === 'string' ? title : '').toLowerCase().replaceAll(/[^a-z0-9]+/g, '_');
    // 'SaaS growth (v2)' becomes saas_growth_v2_ and, without the underscore at its end,
    // saas_growth_v2.csv. A title with no Latin letters or digits shrinks to one underscore, then
    // to nothing, and the file is called simulation.
    return `${words.replaceAll(/^_|_$/g, '') || 'simulation'}.${ending}`;
  }

  private async mayExport(): Promise<boolean> {
    // Without an export controller the answer is undefined, which counts as no.
    return (await this.editor.use('exportController'))?.mayExport() === true;
  }

  private async exportJSON(): Promise<void> {
    if (!(await this.mayExport())) return;
    const { spec } = this.document ?? {};
    if (spec) downloadText(JSON.stringify(spec, null, 2), this.exportFilename('json'));
    else await alert(nothingToExport);
  }

  /**
   * The common way of PDF and CSV: checks the permission, takes the results as the trial shows
   * them, turned values included, and loads the writers only when they are needed. A model that
   * ended in an error has nothing to export.
   */
  private async export(write: (files: typeof import('./exports.ts'), shown: ShownSimulation) => unknown): Promise<void> {
    if (!(await this.mayExport())) return;
    const { result, shown } = this.trial;
    if (!shown || result?.error) return alert(nothingToExport);
    try {
      const files = await import('./exports.ts');
      // Maps that are still drawn belong to it.
      for (let waited = 0; !this.embedLoaded && waited < 2000; waited += 100) await new Promise((resolve) => setTimeout(resolve, 100));
      // The wait above ends after about two seconds even if something is still loading, and the
      // export then goes on with what is there. A failure while loading or writing is shown to the
      // user.
      await write(files, shown);
    } catch (error) {
      await alert(`This simulation could not be exported: ${(error as Error).message}`);
    }
  }

  private async exportImage(): Promise<void> {
    this.presence.leave();
    (await this.editor.use('exportController'))?.exportPictureOf(this);
  }

  // What the AI makes of it

  /** Shows over the rest what the AI does while it writes. */
  setGenerating(isOn: boolean, isChange = false): void {
    this.busy = isOn ? (isChange ? 'Applying your changes…' : 'Building your simulation…') : '';
    this.redraw();
  }

  /**
   * A missing spec is given as undefined, also when the document holds null.
   */
  override get generatedContent(): unknown {
    return this.document?.spec ?? undefined;
  }

  /** What it is about, and what one sets there. */
  override getSaidContent(): unknown {
    // Parameters are cut down to label and value, so ranges and other details of the model are
    // left out.
    const { title, description, parameters } = this.document?.spec ?? {};
    return { title, description, parameters: recordsIn(parameters).map(({ label, value }) => ({ label, value })) };
  }

  /** Only the model: what is written anew is one, too. */
  override getModifyPrompt(prompt: string): string {
    const { spec } = this.document ?? {};
    // If no spec could be read, the stored text is sent as it stands, so that the AI still has
    // something to work from.
    return `Modify this current simulation with this prompt: '${prompt}'. Here is the existing simulation spec: '${spec ? JSON.stringify(spec) : decoded(this.simulatorData)}'. `;
  }

  override getConvertPrompt(prompt: string, _toComp: string, toCompName: string): string {
    // A blank prompt adds nothing to the request.
    const own = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
    return `Convert it to ${toCompName} ${own} from this existing simulation spec (extract the data from this json) : '${decoded(this.simulatorData)}' `;
  }

  override sendGenText(answer: Answered): void {
    // The toolbar closes even if the answer holds no model, and the present one then stays.
    closeToolbarOf(this);
    const spec = modelIn(answer);
    if (spec) this.take(spec);
  }

  /** An agent names places, and does not say where they are. */
  async prepareAnswer(answer: Answered): Promise<(() => void) | undefined> {
    // Returns a function instead of changing anything: the toolbar and the model stay untouched
    // until the caller runs it. An answer without a model gives undefined.
    const spec = modelIn(answer);
    if (!spec) return undefined;
    const { findMapPlaces: findPlaces } = await import('../map/service.ts');
    // The result is not used, so the places found have to be written into the spec itself before
    // take stores it.
    await findPoints(spec, findPlaces);
    return () => {
      closeToolbarOf(this);
      this.take(spec);
    };
  }

  openAIMenu(): void {
    askingToolbar(this.editor, [this])?.ask?.({ type: 'createai' });
  }
}

const nothingToExport = 'There is no simulation to export yet.';

/**
 * Reads the model out of an answer. Anything but a plain record becomes undefined, so callers need
 * only one check.
 */
function modelIn({ data }: Answered): Record<string, unknown> | undefined {
  const spec = readGenerated(data?.generatedsimulation, 'simulation');
  return isRecord(spec) ? spec : undefined;
}
