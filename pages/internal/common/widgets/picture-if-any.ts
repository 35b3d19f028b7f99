import { html, nothing } from 'lit';
import { keyed } from 'lit/directives/keyed.js';

interface Look {
  readonly alt?: string;
  readonly className?: string;
  /** Loads the picture at once, as a drawing of the page needs it, and not only when it comes near the view. */
  readonly isEager?: boolean;
}

/** A picture over what shows where it cannot be had. Another address is another try. */
export function pictureIfAny(address: string | null | undefined, { alt = '', className, isEager = false }: Look = {}): unknown {
  const giveWay = ({ currentTarget }: Event) => (currentTarget as Element).remove();
  const image = html`<img
    class=${className || nothing}
    loading=${isEager ? 'eager' : 'lazy'}
    src=${address ?? ''}
    alt=${alt}
    decoding="async"
    draggable="false"
    @error=${giveWay}
  />`;
  return address ? keyed(address, image) : nothing;
}
