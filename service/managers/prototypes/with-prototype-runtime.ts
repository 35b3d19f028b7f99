import { printedStyles } from '../artifacts/page.ts';
import { prototypeRuntime } from './runtime.ts';

/** A page with what shows one screen at a time, before all that it says itself. `first` is the id of the one that opens. */
export function withPrototypeRuntime(page: string, first: string): string {
  const hiding = '@layer qzp { [data-screen]:not(.qzp-active) { display: none !important; } }';
  const front = `<meta charset="utf-8"><meta name="viewport" content="width=device-width">${printedStyles}<style>${hiding}</style><script>(${prototypeRuntime})(${JSON.stringify(first).replaceAll('<', '\\u003c')})</script>`;
  const [head] = /<head\b[^<>]*>/i.exec(page) ?? [];
  return head ? page.replace(head, () => head + front) : front + page;
}
