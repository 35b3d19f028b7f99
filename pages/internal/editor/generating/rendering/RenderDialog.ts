/*
 * Runs a dialog that sends a snapshot of a component to be rendered and shows the picture that
 * comes back. `open` lasts as long as the dialog: it brings back a picture kept from before, waits
 * for the snapshot, and at the end keeps what was not placed. `render` collects the choices into a
 * request, and its outcome goes through `show`, which sets the step and redraws. The body and the
 * footer are drawn from the fields, so a changed field shows only after a redraw. At most one job
 * runs at a time, and while it does the inputs are locked.
 */
import './rendering.css';
import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import { dropWork, leaveWork, takeWork } from '#common/kept/typing.ts';
import { loadPicture } from '#common/media/picture-address.ts';
import { problemText } from '#common/problems.ts';
import { joinUnfinished } from '#common/unfinished.ts';
import { dropDown, switchBox, textArea } from '#common/widgets/controls.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import {
  availableCreditsText,
  type Renderable,
  type RenderCopy,
  type RenderMessage,
  type RenderStyle,
  type RenderView,
  usualFailure,
} from '../../components/base/rendering.ts';
import type { Snapshot } from './take-snapshot.ts';

/** The service chooses. */
const auto = 'auto';

/**
 * These stand in when a component offers no styles or an empty list. The first one is chosen if
 * the last choice is not on offer.
 */
const styles: readonly RenderStyle[] = [
  { id: 'polished', title: 'Polished', desc: 'Clean, as for a client' },
  { id: 'photo', title: 'Photographic', desc: 'Real light and materials' },
  { id: 'illustration', title: 'Illustrated', desc: 'Flat shapes, soft colours' },
  { id: 'playful', title: 'Playful', desc: 'Bold colours, rounded forms' },
];

/**
 * A component may replace any of these texts through its `renderCopy`. `longest` is the limit of
 * the prompt in characters, refinement included.
 */
const usual = {
  source: 'What the AI sees',
  wait: 'Drawing the picture…',
  busy: 'Rendering. This can take a minute.',
  pill: 'Hi-fi image',
  hint: 'Texts and layout stay as they are.',
  placeholder: 'What should the picture be like? (optional)',
  warn: 'The AI could not look at your design, so the picture may differ from it.',
  styles,
  longest: 800,
  missing: 'Could not draw the picture',
  early: 'The screen picture is not ready yet.',
  failed: usualFailure,
  unloaded: 'The image was generated but could not be loaded.',
} satisfies RenderCopy;

/** All of it, and not one of its parts. */
const whole = 'plan';

/**
 * Width and height are those of the loaded picture, not of the snapshot that was sent.
 */
interface Result extends RenderMessage {
  readonly width: number;
  readonly height: number;
}

/** What the dialog gets from outside. */
interface Given {
  readonly component: Renderable;
  readonly models: readonly string[];
  /**
   * It is a promise, so the dialog can open before the snapshot is ready.
   */
  readonly snapshot: Promise<Snapshot>;
  /** Draws it again, with or without names, for a component that can do both. */
  readonly retake?: (showLabels: boolean) => Promise<Snapshot>;
  place(result: Result): unknown;
}

/** Has a finished picture made of what a component shows: style, model and words, then the picture, which can be refined. */
export class RenderDialog {
  private readonly copy: Required<RenderCopy>;
  /**
   * Decides what both body and footer draw. A `result` step needs a `result`, but a result may
   * well exist during `setup`.
   */
  private step: 'setup' | 'result' = 'setup';
  /** Cancels the picture that is being made. */
  private job: AbortController | undefined;
  /**
   * Its `shown` address is an object URL that this dialog owns: it is revoked when a new snapshot
   * is taken and when the dialog ends.
   */
  private snapshot: Snapshot | undefined;
  private style: string;
  /**
   * Empty means that the service chooses; the drop-down shows `auto` in its place.
   */
  private model: string;
  private prompt: string;
  private roomId: string;
  private showLabels: boolean;
  /** Counts what was asked to be drawn: only the last one shows. */
  private turn = 0;
  private refinement = '';
  private problem = '';
  private credits = availableCreditsText();
  private isPictureMissing = false;
  private result: Result | undefined;
  /**
   * Once this is set, `open` no longer keeps the picture for later.
   */
  private isPlaced = false;
  private dialog: Dialog<void> | undefined;
  /**
   * The latest attempt at a snapshot, which `open` awaits at the end so that a late one is
   * released as well.
   */
  private taken: Promise<void> | undefined;

  /**
   * Choices from the last time hold only as far as they are still on offer: an unknown style,
   * model or room falls back to the first style, the service's choice and the whole plan.
   */
  constructor(private readonly given: Given) {
    const { renderCopy = {}, lastRenderOpts: last } = given.component;
    this.copy = { ...usual, ...renderCopy, styles: renderCopy.styles?.length ? renderCopy.styles : styles };
    const isOffered = this.copy.styles.some(({ id }) => id === last?.style);
    this.style = (isOffered && last?.style) || this.copy.styles[0]?.id || '';
    this.model = last && given.models.includes(last.model) ? last.model : '';
    this.prompt = last?.prompt ?? '';
    this.roomId = this.views.find(({ id }) => id === last?.roomId)?.id ?? whole;
    this.showLabels = last?.showLabels === true;
  }

  private get views(): readonly RenderView[] {
    return this.given.component.renderViews ?? [];
  }

  /**
   * Resolves only after the dialog has closed and the snapshot has settled.
   */
  async open(): Promise<void> {
    // The key contains the component's id, so each component has a kept picture of its own.
    const place = `picture of ${this.given.component.cid}`;
    // A picture from before does not open the result step. It only makes the button for the last
    // picture appear in the footer.
    this.result = await takeWork<Result>(place);
    const end = new AbortController();
    // The picture was paid for, so it is kept until the user has placed it.
    const keep = () => {
      // The old entry goes first, so that a placed picture leaves nothing behind and an unplaced
      // one replaces it.
      dropWork(place);
      return this.result && !this.isPlaced && leaveWork(place, this.result);
    };
    // While the dialog is open, the picture is stored along with other unfinished work. The signal
    // ends that when the dialog closes.
    joinUnfinished({ store: keep }, end.signal);
    const ended = openDialog<void>({
      title: 'Render as a picture',
      about: this.given.component.cid,
      width: 640,
      body: (dialog) => {
        // `render` and `redraw` need the dialog, and the first drawing of the body is where it
        // becomes known.
        this.dialog = dialog;
        return this.body();
      },
      footer: () => this.footer(),
    });
    this.taken = this.takeSnapshot(this.given.snapshot);
    await ended;
    end.abort();
    void keep();
    // The snapshot may come later than the user leaves.
    await this.taken;
    if (this.snapshot) URL.revokeObjectURL(this.snapshot.shown);
  }

  /** `again` adds what the user wants otherwise. A long prompt gives way to that. */
  promptFor(again: boolean): string {
    const { longest } = this.copy;
    const [prompt, refinement] = [this.prompt.trim(), again ? this.refinement.trim().slice(0, longest) : ''];
    if (!refinement) return prompt.slice(0, longest);
    // The 2 stands for the ". " between both parts. With a limit of 800 and a refinement of 100
    // characters, 698 remain for the prompt, which makes 800 in all. If nothing remains, the
    // refinement goes alone.
    const room = longest - refinement.length - 2;
    return prompt && room > 0 ? `${prompt.slice(0, room)}. ${refinement}` : refinement;
  }

  private async takeSnapshot(taking: Promise<Snapshot>): Promise<void> {
    // Each call takes a number, and after waiting it compares it with the latest. A slow earlier
    // snapshot thus cannot replace a newer one.
    const turn = ++this.turn;
    if (this.snapshot) URL.revokeObjectURL(this.snapshot.shown);
    // Without a snapshot the buttons of the footer are disabled, so nothing can be rendered from
    // the outdated picture.
    this.snapshot = undefined;
    this.isPictureMissing = false;
    try {
      const snapshot = await taking;
      // An overtaken snapshot is never shown, so its address has to be released here.
      if (turn !== this.turn) return URL.revokeObjectURL(snapshot.shown);
      this.snapshot = snapshot;
      this.problem = '';
    } catch (error) {
      // The failure of an overtaken attempt is no news to the user, as a newer one is under way or
      // done.
      if (turn !== this.turn) return;
      this.isPictureMissing = true;
      this.problem = problemText(error) || 'The picture could not be made. Close and try again.';
    }
    this.dialog?.redraw();
  }

  private async render(again = false): Promise<void> {
    // The values are read once before any waiting, so the request is made of what was chosen at
    // the press of the button.
    const { snapshot, style, model, dialog, given } = this;
    if (this.job || !dialog) return;
    if (!snapshot) {
      this.show('setup', this.copy.early);
      return;
    }
    const job = new AbortController();
    this.job = job;
    // Redraws the same step with the job set: this brings the busy line and the Cancel button, and
    // clears the last problem.
    this.show(this.step);
    const { url: snapshotUrl, width: snapshotWidth, height: snapshotHeight } = snapshot;
    const prompt = this.promptFor(again);
    // Room and names are sent only for a component that has views. Otherwise this is undefined,
    // and spreading it adds nothing.
    const view = given.component.renderViews && { roomId: this.roomId, showLabels: this.showLabels };
    const request = { style, model, prompt, ...view, snapshotUrl, snapshotWidth, snapshotHeight };
    // Both Cancel and the end of the dialog stop the request. A rejection becomes a message with
    // an error, so the code below has just one way to go on.
    const message = await given.component
      .startRender(request, AbortSignal.any([job.signal, dialog.lifetime]))
      .catch((error): Partial<RenderMessage> => ({ error: problemText(error) }));
    // The picture is loaded before it is shown, which gives its real size and reveals an address
    // that does not load.
    const picture = message.imageUrl ? await loadPicture(message.imageUrl).catch(() => undefined) : undefined;
    if (message.credits) this.credits = message.credits;
    // This has to come before the next `show`, or the dialog would be redrawn as still busy.
    this.job = undefined;
    // After Cancel the step and the written words stay, so the user can change them and try again.
    if (job.signal.aborted) {
      this.show(this.step);
      return;
    }
    // What was asked for goes on to hold, for the next refinement and when there was no answer.
    if (again) {
      // The refinement is now part of the prompt. Its field is emptied, or the next round would
      // add the same words twice.
      this.prompt = prompt;
      this.refinement = '';
    }
    if (picture) {
      const { naturalWidth: width, naturalHeight: height } = picture;
      // Only a loaded picture replaces the result. After a failure the former one remains and can
      // be reached from the setup step.
      this.result = { ...(message as RenderMessage), width, height };
      this.show('result');
    } else if (message.imageUrl) this.show('setup', this.copy.unloaded);
    else this.show('setup', message.error || this.copy.failed);
  }

  /**
   * Leaving out `problem` clears the message, so an old error does not outlive the next action.
   */
  private show(step: typeof this.step, problem = ''): void {
    this.step = step;
    this.problem = problem;
    this.dialog?.redraw();
  }

  private body(): unknown {
    return html`<div class="render">${this.step === 'result' ? this.shownResult() : this.setup()}</div>`;
  }

  /** What stands below the picture gives way while the next one is made. */
  private below(caption: unknown): unknown {
    const { job } = this;
    // Bound to the job of this drawing, so the button cannot stop a later one.
    const cancel = () => job?.abort();
    return job
      ? html`<figcaption>${busyLine(this.busy)}<button class="qz-btn" @click=${cancel}>Cancel</button></figcaption>`
      : html`<figcaption>${caption}</figcaption>`;
  }

  private get busy(): string {
    // The whole plan is not among the views unless a component lists it, so it normally gets the
    // general text.
    const room = this.views.find(({ id }) => id === this.roomId);
    return room ? `Rendering the ${room.title}…` : this.copy.busy;
  }

  /** One room is seen from the inside. Names in the snapshot may come into the picture. */
  private viewTools(): unknown {
    const { views, given, roomId, showLabels } = this;
    const { retake } = given;
    // An empty list of views still offers the whole plan and the switch; only a component without
    // the list gets neither.
    if (!given.component.renderViews) return nothing;
    const choose = ({ currentTarget }: Event) => this.set({ roomId: (currentTarget as HTMLSelectElement).value });
    const option = ({ id, title }: RenderView) => html`<option value=${id} ?selected=${id === roomId}>${title}</option>`;
    const write = (showLabels: boolean) => {
      this.set({ showLabels });
      // `takeSnapshot` drops the old snapshot before it first waits, so the redraw below already
      // shows the waiting text.
      if (retake) this.taken = this.takeSnapshot(retake(showLabels));
      this.dialog?.redraw();
    };
    return html`<label class="qz-label">View
        <select class="qz-select" @change=${choose}>
          ${option({ id: whole, title: 'The whole plan' })}
          ${views.length > 0 ? html`<optgroup label="One room, from the inside">${views.map(option)}</optgroup>` : nothing}
        </select></label>
      ${switchBox('Show the names of the rooms', { value: showLabels, write })}`;
  }

  private setup(): unknown {
    const { copy, snapshot, given, job } = this;
    const waiting = this.isPictureMissing ? copy.missing : copy.wait;
    const style = ({ id, title, desc }: RenderStyle) =>
      html`<button class="qz-entry render-style" role="radio" aria-checked=${id === this.style} @click=${() => this.choose(id)}>
        <span>${title} ${desc ? html`<small>${desc}</small>` : nothing}</span>
      </button>`;
    // The entry for the service's choice comes first, then the given models under their own ids.
    const models = { [auto]: 'Auto (Best for task)', ...Object.fromEntries(given.models.map((id) => [id, id])) };
    const write = (model: string) => {
      this.model = model === auto ? '' : model;
      this.dialog?.redraw();
    };
    // The figure stays outside the inert part, because the Cancel button in its caption has to
    // work while a job runs.
    return html`<figure class="render-snapshot">
        ${snapshot ? html`<img src=${snapshot.shown} alt=${copy.source} />` : html`<span class="qz-quiet" role="status">${waiting}</span>`}
        ${this.below(html`<span class="qz-quiet">${copy.source}. ${copy.hint}</span>`)}
      </figure>
      <div class="render" ?inert=${job !== undefined}>
        ${this.viewTools()}
        <div class="render-styles" role="radiogroup" aria-label="Style">${copy.styles.map(style)}</div>
        ${textArea('Prompt', { value: this.prompt, write: (prompt) => this.set({ prompt }) }, { placeholder: copy.placeholder })}
        ${dropDown<string>('Model', { value: this.model || auto, write }, models)}
      </div>
      ${this.problem ? html`<p class="render-problem" role="alert">${this.problem}</p>` : nothing}`;
  }

  private shownResult(): unknown {
    const { result, copy, job } = this;
    if (!result) return nothing;
    const { imageUrl, caption, width, height, referenced } = result;
    // Without `referenced` in the answer, a warning says that the picture may differ from the
    // design.
    return html`<figure class="render-snapshot">
        <img src=${imageUrl} alt=${caption || copy.pill} />
        ${this.below(
          html`<b>${caption || copy.pill}</b>
            <span class="qz-quiet">${width && height ? `${width} × ${height} px` : ''}</span>
            <a href=${imageUrl} target="_blank" rel="noopener">${icon('external-link')}Open</a>`,
        )}
      </figure>
      ${referenced ? nothing : html`<p class="render-problem">${copy.warn}</p>`}
      <div class="render" ?inert=${job !== undefined}>
        ${textArea('Refine', { value: this.refinement, write: (refinement) => this.set({ refinement }) }, { placeholder: 'What should be different?' })}
      </div>`;
  }

  private footer(): unknown {
    const { step, result, credits, snapshot, job } = this;
    // A running job or a missing snapshot disables all the buttons here, including the one that
    // places a finished picture.
    const button = (label: string, press: () => unknown, isMain = false) =>
      html`<button class="qz-btn is-large ${isMain ? 'is-main' : ''}" ?disabled=${job !== undefined || !snapshot} @click=${press}>${label}</button>`;
    const place = () => {
      // Has to be set before closing, since the end of `open` would otherwise keep the picture as
      // not yet placed.
      this.isPlaced = true;
      this.dialog?.close();
      if (result) void this.given.place(result);
    };
    const quiet = credits ? html`<span class="qz-quiet qz-grow">${credits}</span>` : nothing;
    if (step === 'result') return [quiet, button('Render again', () => this.render(true)), button('Put beside it', place, true)];
    // Leads back to the result without a new request, also to one kept from an earlier dialog.
    const back = result ? button('Last picture', () => this.show('result')) : nothing;
    return [quiet, back, button('Render', () => this.render(), true)];
  }

  private choose(style: string): void {
    // The buttons show the choice only through `aria-checked`, so this needs a redraw.
    this.set({ style });
    this.dialog?.redraw();
  }

  /**
   * Does not redraw: a text field or a select already shows what the user has entered.
   */
  private set(values: { style?: string; prompt?: string; refinement?: string; roomId?: string; showLabels?: boolean }): void {
    Object.assign(this, values);
  }
}
