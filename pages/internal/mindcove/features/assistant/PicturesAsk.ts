import { html, type TemplateResult } from 'lit';
import { imageSwitch } from './ImagesAsk.ts';

/** The answer whether content is made with pictures; it may be cancelled. */
export interface PicturesChoice {
  readonly withPictures: boolean;
  readonly isCancelled?: boolean;
}

/** An agent waits to hear whether pictures are drawn for what it makes. */
export class PicturesAsk {
  private isOn = true;
  private status = '';

  constructor(
    /** What it makes. */
    private readonly what: string,
    private readonly changed: () => unknown,
    private readonly answer: (choice: PicturesChoice) => unknown,
  ) {}

  /** Only the first answer counts. */
  close(): void {
    this.end('Cancelled.', { withPictures: false, isCancelled: true });
  }

  draw(): TemplateResult {
    const { isOn, what, status } = this;
    const flip = () => {
      this.isOn = !isOn;
      this.changed();
    };
    const submit = () => this.end(`${isOn ? 'Generating' : 'Drawing'} your ${what}…`, { withPictures: isOn });
    const footer = status
      ? html`<p class="qz-quiet qzVekaLocalImgStatus" role="status">${status}</p>`
      : html`<div class="qz-line">
          <button class="qz-btn is-main qzHVOImgSubmitBtn" @click=${submit}>Go on</button>
          <button class="qz-btn qzVekaLocalImgCancel" @click=${() => this.close()}>Cancel</button>
        </div>`;
    return html`<section class="hands-form qzHVOLocalImgToggle">
      <h3>Pictures for your ${what}?</h3>
      ${imageSwitch('Generate images', isOn, flip, status !== '')} ${footer}
    </section>`;
  }

  private end(status: string, choice: PicturesChoice): void {
    if (this.status) return;
    this.status = status;
    this.changed();
    this.answer(choice);
  }
}
