import { html } from 'lit';
import { isPromptTooLong, requireAI } from '../../../common/utils/ai.ts';
import { toolButton } from '../../../common/widgets/controls.ts';
import { openMenu } from '../../../common/widgets/menu.ts';
import { busyLine } from '../../../common/widgets/progress.ts';
import { alert } from '../../../common/widgets/questions.ts';
import type { Owner } from '../../model/PropertyStore.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';
import { QuickToolbar } from './QuickToolbar.ts';

declare module '../../room/RoomController.ts' {
  interface RoomController {
    /** Asks for the content of a component. The answer goes to its `sendGenText`. */
    generateAIComp?(data: object, compid: string, comptype: string): void;
  }
}

/** A component whose content the AI can write, change, and turn into another kind. */
export interface Generated extends QZ_Component {
  /** Nothing where the AI does not know the kind. `hint` asks for the prompt of a new one. */
  readonly generating:
    | { readonly noun: string; readonly hint?: string; readonly words?: string; readonly fields?: object; readonly onlyCreates?: boolean }
    | undefined;
  getModifyPrompt(prompt: string): string;
  getConvertPrompt(prompt: string, toComp: string, toCompName: string): string;
}

/** Asks for `data`, which is `what`, as a component of another kind. */
export function convertPrompt(prompt: string, toCompName: string, what: string, data: string): string {
  const own = prompt.trim() && ` use this prompt while converting: '${prompt}' `;
  return `Convert it to ${toCompName} ${own} from this existing ${what} data (extract the data from this json) : '${data}' `;
}

/** Stands in a toolbar in the place of its buttons. */
export function promptRow(placeholder: string, send: () => void, cancel: () => void): unknown {
  const press = ({ key }: KeyboardEvent) => (key === 'Enter' ? send() : key === 'Escape' && cancel());
  return html`<span class="qz-field editor-prompt"><input aria-label="Prompt" placeholder=${placeholder} @keydown=${press} /></span>
    ${toolButton('Send', 'sparkles', send)}${toolButton('Cancel', 'x', cancel)}`;
}

type Mode = { readonly type: 'createai' | 'modifyai' } | { readonly type: 'convertai'; readonly tocomp: string; readonly name: string };

/** A quick toolbar that gives way to a prompt for the first selected component, and then waits for the answer. */
export class GeneratingToolbar<C extends Generated> extends QuickToolbar<C> {
  private mode: Mode | 'busy' | null = null;

  /** Asks what else the conversion into that kind should mind. */
  convertComp(tocomp: string, tocompname: string): void {
    if (!this.components[0]?.generating?.onlyCreates) this.ask({ type: 'convertai', tocomp, name: tocompname });
  }

  override show(items: readonly Owner[]): void {
    if (items[0] !== this.items[0]) this.mode = null;
    super.show(items);
  }

  override close(): void {
    this.mode = null;
    super.close();
  }

  protected override get takeover(): unknown {
    const { mode } = this;
    if (!mode) return super.takeover;
    if (mode === 'busy') return busyLine('Generating');
    const { noun, hint: creating = `Prompt to generate new ${noun}` } = this.components[0]?.generating ?? {};
    const hint = mode.type === 'createai' ? creating : `Prompt to modify current ${noun}`;
    const placeholder = mode.type === 'convertai' ? `(Optional) give additional prompt to convert to ${mode.name}` : hint;
    const row = promptRow(
      placeholder,
      () => this.genTextExec(),
      () => this.ask(null),
    );
    return [mode.type === 'convertai' ? '' : this.promptOptions?.(), row];
  }

  /** Controls of the kind's own before the prompt for generating or modifying. */
  protected promptOptions?(): unknown;

  override get content(): unknown[] {
    const noun = qz_main.rtc?.generateAIComp && !qz_main.FILEMODE && this.components[0]?.generating?.noun;
    const open = ({ currentTarget }: Event) =>
      openMenu(currentTarget as HTMLElement, [
        { label: `Generate new ${noun}`, run: () => this.ask({ type: 'createai' }) },
        !this.components[0]?.generating?.onlyCreates && { label: `Modify current ${noun}`, run: () => this.ask({ type: 'modifyai' }) },
      ]);
    return [...super.content, noun ? toolButton('AI', 'sparkles', open) : ''];
  }

  genTextExec(): void {
    const { mode } = this;
    const [component] = this.components;
    const prompt = this.element.querySelector('input')?.value.trim() ?? '';
    if (!mode || mode === 'busy' || !component?.generating) return;
    if (!prompt && mode.type !== 'convertai') {
      void alert('Prompt cannot be empty.');
      return;
    }
    if (isPromptTooLong(prompt) || !requireAI()) return;
    const question = mode.type === 'convertai' ? undefined : this.warnBeforeReplacing?.(component);
    if (question) void question.then((goesOn) => goesOn && this.mode === mode && this.request(component, mode, prompt));
    else this.request(component, mode, prompt);
  }

  /** Where the answer would cost the user something: whether they go on. */
  protected warnBeforeReplacing?(component: C): Promise<boolean> | undefined;

  private request(component: C, mode: Mode, prompt: string): void {
    const { eid, NAME, generating } = component;
    if (mode.type === 'convertai') {
      const request = { prompt: component.getConvertPrompt(prompt, mode.tocomp, mode.name), fromconvert: eid, tocomp: mode.name };
      qz_main.rtc?.aiToolSync?.({ ...request, ...this.requestFields(prompt, true), convert: true }, 'genmindcove');
    } else {
      const modify = mode.type === 'modifyai';
      const asked = modify ? component.getModifyPrompt(prompt) : (generating?.words ?? '') + prompt;
      qz_main.rtc?.generateAIComp?.(
        { prompt: asked, ...generating?.fields, ...(modify && { modify }), ...this.requestFields(prompt, false) },
        eid,
        NAME,
      );
    }
    this.ask('busy');
  }

  /** What a request holds besides, for what the user has typed. */
  protected requestFields(_prompt: string, isConversion: boolean): object {
    return isConversion ? {} : { replace: true };
  }

  private ask(mode: Mode | 'busy' | null): void {
    this.mode = mode;
    this.renderNow();
    this.element.querySelector<HTMLElement>('.editor-prompt > input')?.focus();
  }
}
