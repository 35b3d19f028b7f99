import { html, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import type { BoardAssistant } from './BoardAssistant.ts';

/** Asks whether the AI draws pictures into what it is to make. The choice also goes with the next question, if the user asks one instead. */
export class ImagesAsk {
  isDone = false;
  private choice = true;
  private status = '';

  constructor(
    private readonly assistant: BoardAssistant,
    /** What is to be made, in a few words. */
    private readonly what: string,
    private readonly create: (withPictures: boolean) => Promise<string>,
  ) {}

  close(status = 'Skipped.'): void {
    if (this.isDone) return;
    this.isDone = true;
    this.status = status;
    this.choice = this.isOn;
    this.assistant.view.redraw();
  }

  draw(): TemplateResult {
    const { assistant, isDone, isOn, what } = this;
    const flip = () => {
      assistant.pendingImageChoice = !isOn;
      assistant.view.redraw();
    };
    const create = async () => {
      if (this.isDone || assistant._vekaTurnActive) return;
      this.close(`${isOn ? 'Generating' : 'Drawing'} your ${what}…`);
      assistant.pendingImageChoice = undefined;
      this.status = await this.create(isOn);
      assistant.view.redraw();
    };
    return html`<section class="hands-form qzHVOImgToggleRow">
      <h3>Pictures for your ${what}?</h3>
      ${imageSwitch('Generate images', isOn, flip, isDone)}
      ${
        isDone
          ? html`<p class="qz-quiet qzVekaLocalPlanStatus" role="status">${this.status}</p>`
          : html`<button class="qz-btn is-main qzHVOImgAskCreateBtn" ?disabled=${assistant._vekaTurnActive} @click=${create}>${icon('sparkles')}Create</button>`
      }
    </section>`;
  }

  /** All that are open show the one choice. */
  private get isOn(): boolean {
    return this.isDone ? this.choice : (this.assistant.pendingImageChoice ?? true);
  }
}

/** The switch for drawing pictures. The service draws them, so a local file has none. */
export function imageSwitch(label: string, isWanted: boolean, flip: () => unknown, isDisabled: boolean): TemplateResult {
  const isOn = isWanted && !qz_main.FILEMODE;
  const press = () => (qz_main.FILEMODE ? display_ActionIndicator('Image generation is not supported in file mode.') : flip());
  return html`<button class="qz-btn qzHVOImgToggle" role="switch" aria-checked=${isOn} ?disabled=${isDisabled} @click=${press}>
    ${icon('photo')}${label}: ${isOn ? 'On' : 'Off'}
  </button>`;
}
