/*
 * Draws a modal layer over the dashboard and turns what the user does there into a new project: a
 * typed prompt, a file to convert, a prepared setup or a persona. The parts of the page are
 * objects with an element of their own, and `renderNow` places these elements in one template.
 * Type cards and examples write their prompt into the message box, whose change callback redraws
 * the page. The classes `is-open` and `is-closing` hold the state of the layer, and the methods
 * consult them because the dialog element stays open while it slides out.
 */
import './start-with-ai.css';
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import { lacksModel, requireAI } from '#common/utils/ai.ts';
import { toolButton } from '#common/widgets/controls.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { droppingFile } from '#common/widgets/file-drop.ts';
import { closePopovers } from '#common/widgets/popover.ts';
import { MessageField } from '#subjects/mentions/MessageField.ts';
import { type ConvertKind, experienceConvertKinds } from '#subjects/workspaces/create/ai/convert-kinds.ts';
import { type SetupKind, setupStarts } from '#subjects/workspaces/create/ai/setup-starts.ts';
import { wantsScreens } from '#subjects/workspaces/create/ai/wish-kind.ts';
import { blankBoard, blankWireframe, type Start } from '#subjects/workspaces/create/starts.ts';
import type { QZ_Main } from '../QZ_Main.ts';
import { ExperienceDialog } from './ExperienceDialog.ts';
import { PromptExamples } from './PromptExamples.ts';
import { TopBuilders } from './TopBuilders.ts';
import { TypeCards } from './TypeCards.ts';

/** How long its way out takes, in milliseconds. */
const closingTime = 220;

/** A layer over the dashboard from which a project starts: with a sentence, or with a file. */
export class StartAIOverlayController {
  private readonly element = Object.assign(document.createElement('dialog'), { className: 'start-ai', ariaLabel: 'Start with AI' });
  private readonly box = new MessageField({
    id: 'qzStartAIPromptInput',
    candidates: () => [],
    send: () => this.sendPrompt(),
    changed: () => {
      // Emptying the box drops the choice made for the old words, so the next ones are judged
      // afresh.
      if (!this.box.text.trim()) this.chosen = undefined;
      this.renderNow();
    },
  });
  /** What the user wants it to become, where that is not what the words are taken for. */
  private chosen: Start | undefined;
  private readonly examples = new PromptExamples((prompt) => this.write(prompt));
  /**
   * The prompt of the card goes into the box at once; its examples load on their own and do not
   * hold it up.
   */
  private readonly types = new TypeCards(({ prompt, ex }) => {
    this.write(prompt);
    void this.examples.showExamples(ex);
  });

  private readonly builders = new TopBuilders((persona) => {
    // The overlay still has the keys while it closes.
    if (!this.element.classList.contains('is-open')) return;
    // The layer starts to leave first, so the project screen does not wait for the animation.
    this.close();
    void this.main.dashboardController.projectController.startWithPersona(persona);
  });

  constructor(private readonly main: QZ_Main) {
    const { element, box } = this;
    box.hint = 'Describe what you want to make';
    box.field.maxLength = 100_000;
    element.addEventListener('cancel', (event) => {
      // A file picker that is cancelled says so too.
      if (event.target !== element) return;
      // Left to itself the browser would close the dialog at once, without the way out that
      // `close` gives it.
      event.preventDefault();
      this.close();
    });
    // The second Escape in a row asks nobody.
    element.addEventListener('close', () => this.close());
  }

  open(): void {
    const { element, main } = this;
    // A layer that is sliding out may be opened again. Removing `is-closing` then makes the
    // pending timer in `close` give up.
    if (element.open && !element.classList.contains('is-closing')) return;
    element.classList.remove('is-closing');
    this.renderNow();
    if (!element.isConnected) document.body.append(element);
    // `showModal` needs an element that is in the document, hence the append before it. A layer
    // called back on its way out is still open and skips this.
    if (!element.open) element.showModal();
    // From here it slides in.
    element.getBoundingClientRect();
    // The measurement above makes the browser take in the state without this class. Set together,
    // the two states could merge and nothing would slide.
    element.classList.add('is-open');
    this.box.focus();
    void this.builders.loadTopBuilders();
    main.dashboardRtcController.aiGetMindcoveCredits();
    // The address changes only when the layer opens over the main dashboard; any other route is
    // left alone. `close` likewise leads back only from the `ai` route.
    if (main.detectURLPath().type === 'maindash') main.showRoute('/ai');
  }

  close(): void {
    const { element, main } = this;
    // Closing twice does nothing more. After 220 ms the timer calls `element.close()`, whose event
    // calls this method again, and by then `is-open` is gone.
    if (!element.classList.contains('is-open')) return;
    // Popovers that belong to the layer go first, so none is left standing while it slides out.
    closePopovers(element);
    element.classList.replace('is-open', 'is-closing');
    setTimeout(() => {
      // The overlay may have been opened again.
      if (!element.classList.contains('is-closing')) return;
      element.classList.remove('is-closing');
      element.close();
    }, closingTime);
    if (main.detectURLPath().type === 'ai') main.showRoute('');
  }

  /** The words stay in the box, for a user who comes back after a refusal. */
  async sendPrompt(): Promise<void> {
    const words = this.box.text.trim();
    // With nothing but blanks the user is led back to the box, and neither the AI check nor the
    // closing takes place.
    if (!words) return this.box.focus();
    // The overlay still has the keys while it closes.
    if (!this.element.classList.contains('is-open') || !requireAI()) return;
    // Taken before the wait below, as the box and the choice can change while the creator loads.
    const { start } = this;
    this.close();
    await (await this.main.dashboardController.projectController.creator()).startWithAI({ words }, { start });
  }

  private get start(): Start {
    // An explicit choice wins over the guess from the words. Without one, each change of the text
    // can turn the result from board to wireframe and back.
    return this.chosen ?? (wantsScreens(this.box.text) ? blankWireframe : blankBoard);
  }

  /** What the words become, before anything is made. */
  private outcome(): unknown {
    if (!this.box.text.trim()) return nothing;
    const isBoard = this.start === blankBoard;
    // Pressing the link fixes the other kind as the choice, so further typing no longer changes it
    // until the box is emptied.
    const change = () => {
      this.chosen = isBoard ? blankWireframe : blankBoard;
      this.renderNow();
      this.box.focus();
    };
    return html`<p class="start-ai-outcome qz-quiet">
      ${isBoard ? 'This becomes a board.' : 'This becomes a wireframe, with a page for each screen.'}
      <button class="qz-link" @click=${change}>${isBoard ? 'Make a wireframe' : 'Make a board'}</button>
    </p>`;
  }

  /** The user goes on with these words. */
  private write(words: string): void {
    const { box } = this;
    box.text = words;
    box.focus();
    // Puts the caret behind the last character, so the user can type on.
    box.field.setSelectionRange(words.length, words.length);
    // Text set from code raises no input event by itself. This one tells whatever listens to the
    // field, as typing would.
    box.field.dispatchEvent(new Event('input', { bubbles: true }));
  }

  private async convert(kind: ConvertKind, file?: File): Promise<void> {
    const creator = await this.main.dashboardController.projectController.creator();
    // The answer goes back to the dialog, which closes itself on true. When the convert does not
    // start, both the dialog and the layer stay open.
    const dialog = new ExperienceDialog(kind, async (file, instructions) => {
      const hasStarted = await creator.runExperienceConvert(kind, file, instructions);
      if (hasStarted) this.close();
      return hasStarted;
    });
    await dialog.openExpModal(file);
  }

  /** Says first what the new board opens with. */
  private async setUp(kind: SetupKind): Promise<void> {
    const { title, desc, note, button } = setupStarts[kind];
    // Only the button hands over true. Without it the method ends below and the layer stays as it
    // was.
    const isWanted = await openDialog<true>({
      title,
      width: 480,
      body: () => html`<p>${desc}</p>`,
      footer: (dialog) => html`<span class="qz-grow qz-quiet create-caption">${note}</span>
        <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close(true)}>${button}</button>`,
    });
    if (!isWanted) return;
    this.close();
    await this.main.dashboardController.projectController.startWithSetup(kind);
  }

  private renderNow(): void {
    const { box, types, examples, builders, main } = this;
    const experience = (kind: ConvertKind) => {
      const { label, desc, icon: name } = experienceConvertKinds[kind];
      // One entry serves both ways in: a click opens the dialog empty, a drop opens it with the
      // file to stage.
      const drag = droppingFile((file) => this.convert(kind, file));
      return html`<button class="qz-entry" data-action=${kind} @click=${() => this.convert(kind)} @dragover=${drag} @dragleave=${drag} @drop=${drag}>
        ${icon(name, 'large')}<span><b>${label}</b><small>${desc}</small></span>
      </button>`;
    };
    const setup = (kind: SetupKind) => {
      const { label, desc, icon: name } = setupStarts[kind];
      return html`<button class="qz-entry" data-action=${kind} @click=${() => this.setUp(kind)}>
        ${icon(name, 'large')}<span><b>${label}</b><small>${desc}</small></span>
      </button>`;
    };
    const extension = html`<button class="qz-entry" data-action="chromeext" @click=${() => main.openAccountSettings('qzAccountConnectedAppsBtn')}>
      ${icon('scissors', 'large')}<span><b>Clips from the web</b><small>An extension of your browser takes pages and pictures to your boards.</small></span>
    </button>`;
    // The elements of the box, the cards, the examples and the builders are the same nodes at each
    // drawing, so a redraw keeps the typed text and what those parts have drawn.
    render(
      html`<div class="start-ai-page qz-scroll">
        <div class="start-ai-column">
          <h1 class="qz-title">What shall we make?</h1>
          <div class="qz-composer start-ai-prompt">
            ${box.element}
            <button class="qz-btn is-main is-square" aria-label="Send" ?disabled=${box.text.trim() === ''} @click=${() => this.sendPrompt()}>
              ${icon('arrow-up')}
            </button>
          </div>
          ${this.outcome()}
          ${lacksModel() ? html`<p class="qz-quiet">No language model runs here yet. <button class="qz-link" @click=${() => main.openAISettings()}>Set one up</button></p>` : nothing}
          ${examples.element}${types.element}
          <h2 class="qz-heading">Or start from what you have</h2>
          <div class="start-ai-experiences">${(Object.keys(experienceConvertKinds) as ConvertKind[]).map(experience)}${(Object.keys(setupStarts) as SetupKind[]).map(setup)}${extension}</div>
          ${builders.element}
        </div>
        ${toolButton('Close', 'x', () => this.close())}
      </div>`,
      this.element,
    );
  }
}
