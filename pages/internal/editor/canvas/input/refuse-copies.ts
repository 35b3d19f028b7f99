import { display_ActionIndicator } from '#common/utils/notices.ts';

/** The `paste` of a text: copied components are markup, and it would show their source. */
export function refuseCopies(event: ClipboardEvent): void {
  if (!/<(lattico|mindcove)copy/.test(event.clipboardData?.getData('text/plain') ?? '')) return;
  event.preventDefault();
  event.stopImmediatePropagation();
  display_ActionIndicator('Copied components cannot be pasted here');
}
