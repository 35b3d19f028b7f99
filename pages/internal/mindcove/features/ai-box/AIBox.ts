import '#subjects/assistant/assistant.css';
import './ai-box.css';
import { render } from 'lit';
import { QZ_StoreTemplate } from '#common/records/stored-components.ts';
import { AI_PROMPT_MAXLEN, requireAI } from '#common/utils/ai.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { closePopover, openPopover } from '#common/widgets/popover.ts';
import { alert } from '#common/widgets/questions.ts';
import { type PromptFile, QZ_AIExamples } from '#subjects/assistant/examples.ts';
import type { BoardController } from '../../canvas/BoardController.ts';
import type { BoardAssistant } from '../assistant/BoardAssistant.ts';
import { drawBox } from './draw-box.ts';
import { type LibraryPrompt, PromptLibrary } from './PromptLibrary.ts';

/** A prompt with its examples, at the top of a board. Veka does what it says. */
export class AIBox {
  readonly library = new PromptLibrary(() => this.renderNow());
  pane: 'prompt' | 'library' = 'prompt';
  text = '';
  /** The chosen type of prompt, by the name of its file. */
  currentPromptType = '';
  /** What goes with it. */
  prompts: PromptFile | undefined;
  /** The prompt of the library that was picked: its finished board can be taken instead. */
  picked: LibraryPrompt | undefined;
  takesBoard = false;
  /** The user's last choice between the two. */
  private lastCacheOption = false;
  private readonly element = Object.assign(document.createElement('div'), { className: 'qz-popover ai-box', role: 'dialog' });
  private anchor: HTMLElement | undefined;
  private isSending = false;

  constructor(readonly editor: BoardController) {
    this.element.ariaLabel = 'Create with AI';
  }

  toggle(anchor: HTMLElement): void {
    this.anchor = anchor;
    this.pane = 'prompt';
    this.renderNow();
    // An alert of its own leaves it open.
    if (openPopover(anchor, this.element, { outlastsQuestions: true })) this.focus();
  }

  renderNow(): void {
    render(drawBox(this), this.element);
  }

  write(text: string): void {
    this.text = text;
    this.renderNow();
    this.focus();
  }

  /** Begins a prompt of this type, and offers its examples. */
  async changePrompt(type: string): Promise<void> {
    this.currentPromptType = type;
    this.picked = undefined;
    this.takesBoard = false;
    this.write('');
    const prompts = await QZ_AIExamples.open(type);
    if (this.currentPromptType !== type) return;
    this.prompts = prompts;
    // The beginning of the prompt comes before what the user has typed meanwhile.
    this.write((prompts?.inputPrefix ?? '') + this.text);
  }

  openPromptLibrary(): void {
    this.pane = 'library';
    this.library.open();
    this.renderNow();
    this.element.querySelector('input')?.focus();
  }

  /** The prompt of a library item, which the user may still change, or its finished board. */
  pickPrompt(item: LibraryPrompt): void {
    this.pane = 'prompt';
    this.picked = item;
    this.takesBoard = this.lastCacheOption;
    this.write(`${item.description} - ${item.catType}`);
  }

  takeBoard(takesBoard: boolean): void {
    this.takesBoard = takesBoard;
    this.lastCacheOption = takesBoard;
    this.renderNow();
  }

  /** The skill goes to the conversation, with what is asked here. */
  async openSkills(): Promise<void> {
    const { anchor } = this;
    await (await this.editor.use('aiManagerController'))?.openSkills({ opensChat: false });
    if (anchor?.isConnected) this.toggle(anchor);
  }

  async generateAI(): Promise<void> {
    // A held key would send it again.
    if (this.isSending) return;
    this.isSending = true;
    await this.send().finally(() => {
      this.isSending = false;
    });
  }

  private async send(): Promise<void> {
    const { editor, picked, takesBoard } = this;
    if (picked && takesBoard) return this.importBoard(picked);
    const prompt = this.text.trim();
    const assistant = (await editor.use('hvoController')) as BoardAssistant | undefined;
    const attachment = assistant?.attachment;
    if (!prompt && !attachment) return alert('Prompt cannot be empty.');
    if (prompt.length > AI_PROMPT_MAXLEN) return alert(`Prompt cannot be more than ${AI_PROMPT_MAXLEN} characters.`);
    if (!assistant || !requireAI()) return;
    if (assistant._vekaTurnActive) return void display_ActionIndicator('Veka is still answering. Try again in a moment.');
    this.text = '';
    this.close();
    const words = prompt ? `Generate new: ${prompt}` : `Make something of “${attachment?.name}”`;
    assistant.openAndSendMessage(words, { withAttachment: true });
  }

  close(): void {
    if (this.anchor) closePopover(this.anchor);
  }

  private async importBoard({ id, name }: LibraryPrompt): Promise<void> {
    const store = await this.editor.use('storeController');
    if (!store) return;
    this.close();
    store.currentStoreItem = new QZ_StoreTemplate().cast({ id, name, itemType: 'template' });
    await store.importTemplateHandler();
  }

  private focus(): void {
    const field = this.element.querySelector('textarea');
    field?.focus();
    field?.setSelectionRange(field.value.length, field.value.length);
  }
}

declare global {
  interface QZ_Main {
    aiBoxController?: AIBox;
  }
}
