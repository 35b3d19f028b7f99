/*
 * Runs the AI tools of the side rail: a list of them, and for each a panel that goes from prompt
 * to busy line to result. Each tool has one `ToolState`, made when first needed, which the
 * drawing, the handlers and the running work all share and change. `generate` checks and prepares
 * a request, and `work` holds the job in that state while it runs. Because the state belongs to
 * the tool and not to the panel that shows, leaving a panel neither stops its work nor loses its
 * words.
 */
import { inNextFrame } from '#common/utils/next-frame.ts';
import { aiSource } from '../../components/base/ai-source.ts';
import './ai-tools.css';
import { html, nothing, type TemplateResult } from 'lit';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { AI_PROMPT_MAXLEN, requireAI } from '#common/utils/ai.ts';
import { textArea, textField } from '#common/widgets/controls.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import type { EditorController } from '../../canvas/EditorController.ts';
import type { AskedRequest } from '../../generating/asking.ts';
import type { AITool, ToolState } from './AITool.ts';
import { aiToolsPanelId } from './feature.ts';
import { type AIToolKey, toolsOf } from './tools.ts';

/** The panels of the AI tools, one of which shows at a time. Each goes on with its work while another is open. */
export class ToolPanels {
  /** The tool whose panel shows; without one, the list of all. */
  current: AIToolKey | undefined;
  /**
   * Chosen once, when the panels are made. A key may be missing here, so each use of a tool has to
   * allow for undefined.
   */
  readonly tools: Partial<Record<AIToolKey, AITool>> = toolsOf(qz_main.IDEAMODE === true);
  private readonly states = new Map<AIToolKey, ToolState>();

  constructor(readonly editor: EditorController) {}

  /** Shows a tool, ready for a new prompt unless `keepsResult`. */
  openToolType(key: string, keepsResult = false): void {
    if (!(key in this.tools)) return;
    this.current = key as AIToolKey;
    const state = this.stateOf(this.current);
    // A result hides the prompt, so it has to go before new words can be typed. The list passes
    // `keepsResult`, so an answer that came while another panel was open can still be read.
    if (!keepsResult) state.result = undefined;
    this.editor.openNavBarContent(aiToolsPanelId);
    // The field is in the document only after the redraw. A panel that shows work or a result may
    // have none, and then nothing gets the focus.
    inNextFrame(() => document.querySelector<HTMLElement>('.ai-tool textarea, .ai-tool input')?.focus());
  }

  /** Opens a tool with words that the user may change before they are sent. */
  openWith(key: AIToolKey, prompt: string): void {
    this.stateOf(key).prompt = prompt;
    this.openToolType(key);
  }

  /**
   * Answers the same object for a key each time. Callers change it in place, so a copy would cut
   * the panel off from its running work.
   */
  stateOf(key: AIToolKey): ToolState {
    const known = this.states.get(key);
    if (known) return known;
    const state: ToolState = { prompt: '', rows: 5, style: '', includeImages: false, textLength: 50, job: undefined, result: undefined };
    this.states.set(key, state);
    return state;
  }

  /** Sends the request of a tool. Whatever comes of it, the panel can be used again. */
  async generate(key: AIToolKey, choice?: string): Promise<void> {
    const { editor } = this;
    const [tool, state] = [this.tools[key], this.stateOf(key)];
    // Nothing starts while a job of this tool runs. The checks that need no one else come before
    // `requireAI`.
    if (!tool || state.job || !this.isComplete(tool, state) || !requireAI()) return;
    const prepared = tool.prepare ? await tool.prepare(editor, choice) : true;
    // `job` is asked again because `prepare` may wait for the user, and the panel is not busy yet
    // during that time: a second click could have begun the work meanwhile. A falsy answer of
    // `prepare` means that the user does not go on.
    if (!prepared || state.job) return;
    const job = new AbortController();
    state.prompt = state.prompt.trim();
    await this.work(key, job, async () => {
      const data = await tool.request(state, editor, prepared);
      // The user may have cancelled while the request was put together. Throwing here keeps it
      // from being sent, and `work` stays silent about it.
      job.signal.throwIfAborted();
      if (!data) return;
      const answer = await aiSource()?.aiToolSync({ prompt: '', ...data } as AskedRequest, tool.aitype, job.signal);
      // Without an answer, or for a tool that has no `result`, this is undefined, and the panel
      // shows the prompt again.
      state.result = answer && tool.result?.read(answer);
    });
  }

  /** Shows that a tool works until that has ended, and why it failed. */
  async work(key: AIToolKey, job: AbortController, run: () => Promise<unknown>): Promise<void> {
    // Replaces the job in the state without a look at it, so a caller must first see that none
    // runs, as `generate` does.
    const state = this.stateOf(key);
    state.job = job;
    this.editor.redraw();
    try {
      await run();
    } catch (error) {
      // An error after a cancel is the user's own wish and is not told.
      if (!job.signal.aborted) tellProblem(error);
    } finally {
      state.job = undefined;
      this.editor.redraw();
    }
  }

  /** Hands the same words to the assistant. */
  async redirectToVeka(key: AIToolKey): Promise<void> {
    const { editor } = this;
    const [tool, state] = [this.tools[key], this.stateOf(key)];
    if (!tool?.forAssistant || !this.isComplete(tool, state)) return;
    const words = tool.forAssistant({ ...state, prompt: state.prompt.trim() }, editor);
    const assistant = await editor.use('hvoController');
    if (!assistant) return;
    // Cleared once the assistant is there, so the words stay in the field if it could not be
    // loaded.
    state.prompt = '';
    if (!qz_main.noSidebarMode && !qz_main.IDEAMODE) editor.openNavBarContent('qzNavElementBtn');
    assistant.openAndSendMessage(words);
  }

  panel(): unknown {
    const { current } = this;
    const tool = current && this.tools[current];
    return tool ? this.toolPanel(current, tool) : this.list();
  }

  private isComplete(
    { asks, isAddress, whenEmpty = isAddress ? 'URL cannot be empty.' : 'Prompt cannot be empty.' }: AITool,
    { prompt }: ToolState,
  ): boolean {
    // Blanks at the ends do not count: "  " has length 0 and is refused if the tool asks for
    // words. A prompt of exactly `AI_PROMPT_MAXLEN` characters passes.
    const length = prompt.trim().length;
    const refusal =
      (asks && length === 0 && whenEmpty) || (length > AI_PROMPT_MAXLEN && `Prompt cannot be more than ${AI_PROMPT_MAXLEN} characters.`);
    if (refusal) void alert(refusal);
    return !refusal;
  }

  private list(): TemplateResult {
    const row = ([key, { title, hint, icon: name }]: [string, AITool]) => {
      // Reads the map directly, so drawing the list makes no states for tools that were not used.
      const state = this.states.get(key as AIToolKey);
      return html`<button class="qz-row ai-tools-row" data-id=${key} @click=${() => this.openToolType(key, true)}>
        ${state?.job ? html`<i class="qz-spinner"></i>` : icon(name)}<span class="qz-clip">${title}<small>${hint}</small></span>
      </button>`;
    };
    return html`<div class="qz-scroll ai-tools">${Object.entries(this.tools).map(row)}</div>`;
  }

  private toolPanel(key: AIToolKey, tool: AITool): TemplateResult {
    const state = this.stateOf(key);
    const back = () => {
      this.current = undefined;
      this.editor.redraw();
    };
    return html`<div class="qz-scroll ai-tool" data-tool=${key}>
      <button class="qz-btn is-plain ai-tool-back" @click=${back}>${icon('chevron-left')}${tool.title}</button>
      ${this.content(key, tool, state)}
    </div>`;
  }

  private content(key: AIToolKey, tool: AITool, state: ToolState): unknown {
    // The order decides what shows: work before a result, a result before the prompt. Cancel just
    // signals; the busy line stays until `work` has ended and cleared `job`.
    if (state.job) return [busyLine(tool.busy), html`<button class="qz-btn" @click=${() => state.job?.abort()}>Cancel</button>`];
    if (state.result !== undefined) return tool.result?.view(state.result as never, this);
    const write = (prompt: string) => {
      state.prompt = prompt;
    };
    const press = (event: KeyboardEvent) => {
      // Enter sends and Shift+Enter makes a new line. This way passes no choice, unlike the
      // buttons, so `prepare` gets undefined.
      if (event.key !== 'Enter' || event.shiftKey) return;
      event.preventDefault();
      // The field hands its words on when it is left.
      write((event.target as HTMLTextAreaElement).value);
      void this.generate(key);
    };
    const [label = '', placeholder = ''] = tool.asks ?? [];
    const field = { placeholder, ...(tool.fieldId && { id: tool.fieldId }) };
    const prompt = { value: state.prompt, write, preview: write };
    const button = ([name, choice]: readonly [string, string?], index: number) =>
      html`<button class="qz-btn ${index === 0 ? 'is-main' : ''}" @click=${() => this.generate(key, choice)}>${name}</button>`;
    const redirect = () => this.redirectToVeka(key);
    return html`<p class="qz-quiet">${tool.hint}</p>
      ${tool.asks ? html`<div @keydown=${press}>${tool.isAddress ? textField(label, prompt, field) : textArea(label, prompt, { ...field, rows: 4 })}</div>` : nothing}
      ${tool.options?.(state, this)}
      <div class="qz-line">
        ${tool.actions.map(button)}
        ${tool.forAssistant && this.editor.hasFeature('hvoController') ? html`<button class="qz-btn" @click=${redirect}>Ask Veka</button>` : nothing}
      </div>`;
  }
}

declare global {
  interface QZ_Main {
    aiToolPanels?: ToolPanels;
  }
}
