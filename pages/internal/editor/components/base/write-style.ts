import { noChange } from 'lit';
import { type AttributePart, Directive, directive } from 'lit/directive.js';
import type { StyleInfo } from 'lit/directives/style-map.js';

/** The names of CSS by those of scripts. Each of thousands of components would else work them out anew. */
const names = new Map<string, string>();

function nameOf(name: string): string {
  const known = names.get(name) ?? (name.includes('-') ? name : name.replace(/^(?=webkit)|(?=[A-Z])/g, '-').toLowerCase());
  names.set(name, known);
  return known;
}

/** Does what lit's `styleMap` does, in a fraction of the time: a large page has more of this than of anything else. */
class WritesStyle extends Directive {
  private before: StyleInfo | undefined;

  render(styles: StyleInfo): string {
    let text = '';
    for (const name in styles) if (styles[name] != null) text += `${nameOf(name)}:${styles[name]};`;
    return text;
  }

  override update({ element }: AttributePart, [styles]: [StyleInfo]): unknown {
    const { before } = this;
    this.before = styles;
    if (!before) {
      // Lit would keep the text, in as many pieces as it was put together from: on a large page, a quarter of all that its memory holds.
      element.setAttribute('style', this.render(styles));
      return noChange;
    }
    const { style } = element as HTMLElement;
    for (const name in before) if (!(name in styles)) style.removeProperty(nameOf(name));
    for (const name in styles) {
      const [value = '', priority] = String(styles[name] ?? '').split(' !');
      style.setProperty(nameOf(name), value, priority);
    }
    return noChange;
  }
}

export const writeStyle = directive(WritesStyle);
