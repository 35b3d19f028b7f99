import type { Page } from 'playwright';

/** Types as somebody does who sees the caret: what a click opens may have to load first. */
export async function typeInField(page: Page, text: string): Promise<void> {
  await page.waitForFunction(() => {
    let focused = document.activeElement;
    const within = () => focused?.shadowRoot?.activeElement ?? (focused as HTMLIFrameElement | null)?.contentDocument?.activeElement;
    for (let next = within(); next; next = within()) focused = next;
    // The canvas and the power-ups hear their keys in an unseen field.
    return focused?.matches(':read-write:not([data-unseen])');
  });
  await page.keyboard.type(text);
}
