import type { Locator } from 'playwright';

/** Writes into a composer, and sends it. While an answer is still ending, a composer keeps what is written. */
export async function ask(field: Locator, words: string): Promise<void> {
  await field.fill(words);
  await field.locator('xpath=ancestor::*[contains(@class, "qz-composer")]').locator('[aria-label="Send"]:enabled').waitFor();
  await field.press('Enter');
}
