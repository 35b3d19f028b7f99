/*
 * Builds the settings panel and the quick toolbar of a data simulator. Both switch its theme
 * through one shared property. The toolbar also holds at most one table for the AI: a paste into
 * the prompt or a picked file goes through buildDataContext, setAttachedData keeps the result and
 * redraws, and requestFields adds it to the request. The table stays for further requests until
 * the button removes it, another item comes first in the selection, or the toolbar closes.
 */
import { pickFiles } from '#common/utils/pick-files.ts';
import { readTextFile } from '#common/utils/read-text-file.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '#editor/canvas/EditorController.ts';
import type { Owner } from '#editor/model/PropertyStore.ts';
import type { GeneratingMode } from '../../components/base/GeneratingToolbar.ts';
import { choice, numberBox, toggleButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { documentProperty, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import { isTabular } from '../spreadsheet/delimited.ts';
import { arrangement } from './arranging.ts';
import { buildDataContext } from './data-context.ts';
import { offers } from './models/offers.ts';
import type { QZ_DataSimulator_ID } from './QZ_DataSimulator_ID.ts';

/**
 * Reads the theme as a yes or no, and any theme but 'dark' reads as light. It is written as the
 * change 'settheme', for the panel's choice as for the toolbar's button.
 */
const darkness = (panel: Settings<QZ_DataSimulator_ID>) =>
  documentProperty(
    panel,
    ({ look }) => look.theme === 'dark',
    (simulator, isDark) => simulator.change('settheme', { theme: isDark ? 'dark' : 'light' }),
  );

export class QZ_DataSimulator_IDSettings extends PowerUpPanel<QZ_DataSimulator_ID> {
  override controls() {
    const { value, write } = darkness(this);
    // An undefined value stays undefined; a plain test for truth would show it as 'light'.
    const theme = {
      value: value === undefined ? undefined : value ? 'dark' : 'light',
      write: (name: string) => write(name === 'dark'),
    } as const;
    return [choice('Theme', theme, { light: 'Light', dark: 'Dark' }, { width: 'wide' }), ...arrangement(this)];
  }
}

/** In bytes. */
const largestFile = 2 * 1024 * 1024;
const pastedTable = 'pasted table';

interface AttachedData {
  readonly name: string;
  readonly context: string;
}

export class QZ_DataSimulator_IDQuickSettings extends PowerUpToolbar<QZ_DataSimulator_ID> {
  protected override readonly examples = offers.map(({ prompt }) => prompt);
  /** A table that the AI is to go by. It goes with the toolbar. */
  private attachedData: AttachedData | null = null;

  constructor(editor: EditorController) {
    super(editor);
    this.element.addEventListener('paste', (event) => this.takeTable(event));
  }

  override controls() {
    const size = { min: 0, unit: 'px', icon: null, id: `qzFontSize_${this.eid}` };
    return [numberBox('Font size', this.property('fontSize'), size), toggleButton('Dark theme', darkness(this), 'moon')];
  }

  protected override promptOptions(isNew: boolean): unknown {
    const { attachedData } = this;
    const label = attachedData ? `Data attached: ${attachedData.name} (click to remove)` : 'Attach a CSV/TSV data file to ground the AI';
    // The written value is ignored, as attach() itself decides between attaching and removing by
    // what is attached now.
    const attach = toggleButton(label, { value: attachedData !== null, write: () => void this.attach() }, 'paperclip');
    return [super.promptOptions(isNew), attach];
  }

  setAttachedData(data: AttachedData | null): void {
    this.attachedData = data;
    this.renderNow();
  }

  /** Takes a pasted table apart from the prompt, in whose one line its cells would run into each other. */
  private takeTable(event: ClipboardEvent): void {
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const context = isTabular(text) && buildDataContext(text, pastedTable);
    // Anything but a readable table, or a paste while no prompt is open, returns before
    // preventDefault, so the browser pastes it as usual.
    if (!context || !this.element.querySelector('.editor-prompt')) return;
    event.preventDefault();
    this.setAttachedData({ name: pastedTable, context });
  }

  private async attach(): Promise<void> {
    if (this.attachedData) return this.setAttachedData(null);
    const [file] = await pickFiles({ accept: '.csv,.tsv,.txt,text/csv,text/tab-separated-values' });
    if (!file) return;
    // Checked before the file is read, so that a huge one is never held in memory as text.
    if (file.size > largestFile) return alert('The data file must be under 2MB.');
    const context = buildDataContext(await readTextFile(file), file.name);
    if (context) this.setAttachedData({ name: file.name, context });
    else await alert('Could not read tabular data from this file. Use a CSV or TSV with a header row and at least one data row.');
  }

  protected override requestFields(prompt: string, isConversion: boolean): object {
    // A conversion goes without the table. With no table the spread below adds no key at all, so a
    // content field from the base class would survive.
    const content = isConversion ? undefined : this.attachedData?.context;
    return { ...super.requestFields(prompt, isConversion), ...(content && { content }) };
  }

  protected override async send(
    simulator: QZ_DataSimulator_ID,
    mode: GeneratingMode,
    prompt: string,
    signal: AbortSignal,
  ): Promise<unknown> {
    if (mode.type === 'convertai') return super.send(simulator, mode, prompt, signal);
    simulator.setGenerating(true, mode.type === 'modifyai');
    try {
      // The await matters: with a bare return of the promise, finally would run at once and end
      // the generating state while the request is still under way. As it is, the state also ends
      // after a failure or an abort.
      return await super.send(simulator, mode, prompt, signal);
    } finally {
      simulator.setGenerating(false);
    }
  }

  override show(items: readonly Owner[]): void {
    // Compared before super.show, so that this.items is what it was before this call. Showing the
    // same first item again keeps the table.
    if (items[0] !== this.items[0]) this.attachedData = null;
    super.show(items);
  }

  override close(): void {
    this.attachedData = null;
    super.close();
  }
}
