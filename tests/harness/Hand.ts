import type { Page } from 'playwright';

type Place = readonly [x: number, y: number];

/** The user's hand on the page: places are in page units at 100 %. A click may stray by less than 3 pixels. */
export class Hand {
  constructor(readonly window: Page) {}

  async to([x, y]: Place): Promise<void> {
    const corner = await this.window.locator('#qzPageArea').boundingBox();
    await this.window.mouse.move((corner?.x ?? 0) + x, (corner?.y ?? 0) + y);
  }

  async doubleClick(place: Place): Promise<void> {
    await this.to(place);
    for (const clickCount of [1, 2]) {
      await this.window.mouse.down({ clickCount });
      await this.window.mouse.up({ clickCount });
    }
  }

  async drag(from: Place, to: Place, ...keys: string[]): Promise<void> {
    await this.to(from);
    await this.window.mouse.down();
    for (const key of keys) await this.window.keyboard.down(key);
    await this.to(to);
    await this.window.mouse.up();
    for (const key of keys) await this.window.keyboard.up(key);
  }

  async click(place: Place): Promise<void> {
    await this.drag(place, place);
  }

  /** Draws a component from corner to corner with its key, as "r" for a rectangle; at one place, a click puts it there. */
  async draw(key: string, from: Place, to = from): Promise<void> {
    // A key that is pressed long before the page has come counts for nothing.
    await this.window.waitForFunction(() => globalThis.qz_main?.editorController?.pageloaded);
    await this.press(key);
    await this.window.locator('.is-drawing').waitFor();
    await this.drag(from, to, ...(to === from ? [] : ['Alt']));
  }

  async press(...keys: string[]): Promise<void> {
    for (const key of keys) await this.window.keyboard.press(key);
  }
}
