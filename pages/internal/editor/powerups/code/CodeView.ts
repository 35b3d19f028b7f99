import './code.css';
import type { LanguageSupport } from '@codemirror/language';
import { html, type TemplateResult } from 'lit';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { CodeLanguage } from '#contract/powerups/code.ts';

/** What colours the letters of a language. */
interface Highlighting {
  /** The id and the ending of the language. */
  readonly of: string;
  readonly read?: typeof import('./highlight.ts');
  readonly support?: LanguageSupport | undefined;
}

/** Languages that another view has loaded are there at once. */
const loaded = new Map<string, Highlighting>();

export interface CodeLook {
  readonly hasNumbers: boolean;
  readonly wraps: boolean;
}

/**
 * Source code to read, line by line in the colours of its language. Around it stands an element of the class `code-block`, whose
 * `data-code-theme` names the theme, and in that a `code-body`.
 */
export class CodeView {
  private highlighting: Highlighting = { of: '' };
  private drawn: { readonly key: string; readonly lines?: HTMLElement } = { key: '-' };

  /** What the editor needs to draw the same. */
  get support(): LanguageSupport | undefined {
    return this.highlighting.support;
  }

  /**
   * Loads the language, until when the code shows in one colour. Nothing when it is there already; the promise ends when it is time to draw
   * again.
   */
  load(language: CodeLanguage): Promise<void> | undefined {
    const of = `${language.id} ${language.ext}`;
    if (this.highlighting.of === of) return undefined;
    const known = loaded.get(of);
    this.highlighting = known ?? { ...this.highlighting, of };
    return known ? undefined : this.fetch(language, of);
  }

  draw(text: string, { hasNumbers, wraps }: CodeLook): TemplateResult {
    const { read, support, of } = this.highlighting;
    const key = `${of} ${read !== undefined} ${text}`;
    if (key !== this.drawn.key) {
      const shown = read?.highlightLines(text, support) ?? text.split('\n').map(htmlEncode);
      const lines = document.createElement('div');
      // Each letter has been encoded.
      lines.innerHTML = shown.map((line) => `<div class="code-line">${line || '<br>'}</div>`).join('');
      this.drawn = { key, lines };
    }
    const digits = Math.max(2, String(text.split('\n').length).length);
    const look = `code-lines ${hasNumbers ? 'has-numbers' : ''} ${wraps ? 'is-wrapped' : ''}`;
    return html`<div class=${look} style="--digits: ${digits}">${this.drawn.lines}</div>`;
  }

  private async fetch(language: CodeLanguage, of: string): Promise<void> {
    const read = await import('./highlight.ts');
    const highlighting = { of, read, support: await read.loadLanguage(language) };
    loaded.set(of, highlighting);
    if (this.highlighting.of === of) this.highlighting = highlighting;
  }
}
