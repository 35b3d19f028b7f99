/*
 * Shows the panel in which a user asks for a picture, sends the request to the AI service and puts
 * the answer into the storyboard. One panel is open at a time, but prompts and running jobs are
 * kept by id, so that several requests can run at once and outlast the closing of the panel.
 * Opening sets the prompt and fetches the list of models; generating then checks the prompt,
 * registers a job, asks the service and stores the address it gets. The chosen model is shared by
 * all of them.
 */
import { html } from 'lit';
import { ref } from 'lit/directives/ref.js';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { isPromptTooLong, requireAI } from '#common/utils/ai.ts';
import { focusWhenShown } from '#common/utils/focus.ts';
import { restShortcuts, wakeShortcuts } from '#common/widgets/canvas-focus.ts';
import { dropDown, toolButton } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { brandGuideInWords, castOf, type StoryboardPicture, storyboardPictures } from '#contract/powerups/storyboard/looks.ts';
import { findEntry, findFrame } from '#contract/powerups/storyboard.ts';
import { renderSoon } from '#editor/model/render-queue.ts';
import { listAnew } from '../base/ai-pictures.ts';
import type { QZ_StoryBoard_ID } from './QZ_StoryBoard_ID.ts';

/**
 * Also serves as a mark: while the prompt still reads exactly like this, told sends the title and
 * description of the frame in its place.
 */
const frameWords = 'Generate frame based on its description';
/** The service chooses. */
const auto = 'auto';

/**
 * Leads from the kind of picture to the list of the storyboard that holds such entries.
 */
const lists = { character: 'characters', scene: 'customScenes' } as const;

/**
 * Has pictures drawn for frames, characters and scenes. Each request knows what it is for: its answer goes there, whatever the user has
 * turned to meanwhile.
 */
export class PictureRequests {
  /** What the panel is open for. */
  private shownFor = '';
  /** What the user has written, by what it is for. */
  private readonly prompts = new Map<string, string>();
  /**
   * An id is in here exactly while its request runs. That blocks a second request for the same
   * thing and turns the panel to waiting.
   */
  private readonly jobs = new Map<string, AbortController>();
  private models: readonly string[] | undefined;
  /**
   * Empty means that the service chooses, and then no model is sent.
   */
  private model = '';

  constructor(private readonly storyboard: QZ_StoryBoard_ID) {}

  /** What is drawn goes into the library, which not everybody may add to. A file of this machine has no service that could draw. */
  get isOffered(): boolean {
    return !qz_main.FILEMODE && this.storyboard.editor.rights.mayUpload;
  }

  /** Opens its panel. */
  open(kind: StoryboardPicture, id: string): void {
    this.shownFor = id;
    // A frame starts from the standard words at each opening. For characters and scenes, what was
    // written before is kept, and a suggestion comes only where that is blank.
    if (kind === 'frame') this.prompts.set(id, frameWords);
    else if (!this.prompts.get(id)?.trim()) this.prompts.set(id, this.suggestionFor(kind, id));
    this.redraw();
    // The list is fetched until it has arrived once. After a failure it is still undefined, and
    // the next opening tries again.
    if (!this.models) void this.listModels();
  }

  close(): void {
    // The focus has to move while the panel is still there, since afterwards nothing tells that it
    // was inside. A running job is not stopped by closing.
    restKeys();
    this.shownFor = '';
    this.redraw();
  }

  /** Nothing while it is closed. */
  panel(kind: StoryboardPicture, id: string): unknown {
    if (this.shownFor !== id) return undefined;
    const job = this.jobs.get(id);
    // Enter sends and Escape closes. Shift with Enter falls through to the browser and makes a new
    // line, as do all other keys.
    const press = (event: KeyboardEvent) => {
      if (event.key === 'Escape') this.close();
      else if (event.key === 'Enter' && !event.shiftKey) void this.generate(kind, id);
      else return;
      event.preventDefault();
    };
    const write = ({ currentTarget }: Event) => this.prompts.set(id, (currentTarget as HTMLTextAreaElement).value);
    // The automatic choice comes first and is there even while no models are known.
    const models = { [auto]: 'Auto (Best for task)', ...Object.fromEntries((this.models ?? []).map((name) => [name, name])) };
    const choose = (model: string) => {
      this.model = model === auto ? '' : model;
      this.redraw();
    };
    const waiting = html`${busyLine('Drawing')}<button class="qz-btn" @click=${() => job?.abort()}>Cancel</button>`;
    const asking = html`${dropDown<string>('Image model', { value: this.model || auto, write: choose }, models)}
      <button class="qz-btn is-main" @click=${() => this.generate(kind, id)}>${icon('sparkles')}Generate</button>`;
    return html`<aside class="storyboard-drawing" role="group" aria-label="Generate a picture">
      <div class="qz-line"><h3 class="qz-heading qz-grow">Generate with AI</h3>${toolButton('Close', 'x', () => this.close())}</div>
      <textarea class="qz-field qz-scroll" aria-label="Prompt" rows="5" .value=${this.prompts.get(id) ?? ''} ?disabled=${job !== undefined}
        ${ref(focusWhenShown)} @input=${write} @keydown=${press} @focus=${restShortcuts} @blur=${wakeShortcuts}></textarea>
      ${job ? waiting : asking}
    </aside>`;
  }

  private async generate(kind: StoryboardPicture, id: string): Promise<void> {
    const prompt = this.prompts.get(id)?.trim() ?? '';
    if (!prompt) return void alert('Please enter a description for the image');
    // One request per id. The wish for AI is checked last, when the prompt itself is already fit
    // to send.
    if (this.jobs.has(id) || isPromptTooLong(prompt) || !requireAI(false)) return;
    const job = new AbortController();
    this.jobs.set(id, job);
    // Comes before the redraw, which disables the text field: the keys should already belong to
    // the dialog by then.
    restKeys();
    this.redraw();
    try {
      const { aitype, field } = storyboardPictures[kind];
      const asked = { prompt, ...this.told(kind, id, prompt), ...(this.model && { imagemodeltype: this.model }) };
      // Without a connection the answer is undefined, which ends in the same error as an answer
      // without an address.
      const answer = await qz_main.rtc?.aiToolSync({ ...asked, imageType: kind, component: this.storyboard.eid }, aitype, job.signal);
      const address = String(answer?.data?.[field] ?? '');
      if (!address) throw new Error('Failed to generate image. Please try again.');
      this.take(kind, id, address);
      listAnew();
      // The user may have opened the panel for something else meanwhile, and that one stays open.
      if (this.shownFor === id) this.close();
    } catch (error) {
      tellProblem(error);
    } finally {
      // Runs after success and failure alike. The prompt is kept, so the user can try again with
      // the same words.
      this.jobs.delete(id);
      this.redraw();
    }
  }

  /** What was deleted meanwhile needs no picture: it is in the library all the same. */
  private take(kind: StoryboardPicture, id: string, address: string): void {
    const { storyboard } = this;
    if (!storyboard.onPage) return;
    // "/files/images/a.png" has "/images/" at 6, so the cut at 7 leaves "images/a.png" and then
    // "a.png". Where it is not found, -1 + 1 = 0 keeps the whole address. A frame stores this id,
    // an entry the full address.
    const coverFileID = address.slice(address.indexOf('/images/') + 1).replace(/^images\//, '');
    if (kind === 'frame') storyboard.change('setframecover', { frameId: id, coverType: 'image', coverFileID });
    else storyboard.change('updateentry', { list: lists[kind], id, entry: { image: address } });
  }

  /** What the storyboard says of it besides the prompt. */
  private told(kind: StoryboardPicture, id: string, prompt: string): object {
    const { document: board } = this.storyboard;
    if (!board) return {};
    const frame = kind === 'frame' ? findFrame(board, id)?.frame : undefined;
    // Title "Dawn" and description "A boat leaves" become "Dawn. A boat leaves"; a missing part
    // leaves no stray dot.
    const own = [frame?.title, frame?.description].filter(Boolean).join('. ');
    // The words of the panel only point at the description.
    const userPrompt = frame && prompt === frameWords ? own : prompt;
    // The frame's own words go along only if they are not the prompt already, followed by its
    // cast. Characters and scenes have no frame, and so no content.
    const content = frame && [userPrompt !== own && own, castOf(board, frame)].filter(Boolean).join('\n');
    const instructions = brandGuideInWords(board);
    return { userPrompt, ...(content && { content }), ...(instructions && { instructions }) };
  }

  private suggestionFor(kind: 'character' | 'scene', id: string): string {
    const { document: board } = this.storyboard;
    const { name, description } = (board && findEntry(board, lists[kind], id)) ?? {};
    // The placeholder name would say nothing about the picture, so the field stays empty for the
    // user to fill.
    if (!name?.trim() || name === `Unnamed ${kind === 'character' ? 'Character' : 'Scene'}`) return '';
    const start = kind === 'character' ? 'A portrait of' : 'A cinematic scene of';
    // A character "Mira" described as "Tall, red coat" gives "A portrait of Mira. Tall, red coat".
    // At most the first 100 characters of the description are taken.
    return `${start} ${name}${description ? `. ${description.slice(0, 100)}` : ''}`;
  }

  private async listModels(): Promise<void> {
    // A failure is not reported, because the automatic choice works without the list.
    const offered = await qz_main.rtc?.offeredModels().catch(() => undefined);
    this.models = offered?.imagemodeltype;
    this.redraw();
  }

  /** The dialogs follow the storyboard. */
  private redraw(): void {
    renderSoon(this.storyboard);
  }
}

/** What is pressed in the panel goes, and the next key would write in the title. */
const restKeys = () =>
  document.activeElement?.closest('.storyboard-drawing')?.closest<HTMLElement>('.item-dialog')?.focus({ preventScroll: true });
