/*
 * Asks a directory of web fonts, whose address comes from the environment, for its families and
 * the files of their faces. Both methods go through `#fetch`, which tries the keys in turn, and
 * without an address they answer without a request.
 */
import { z } from 'zod';
import { directoryPath, type WebFace, type WebFamily } from '#contract/web-fonts.ts';
import { once } from '../../base/packages.ts';
import { Refusal } from '../../Refusal.ts';

const listing = z.object({
  items: z.array(z.object({ family: z.string(), variants: z.array(z.string()), files: z.record(z.string(), z.string()).default({}) })),
});

/** The public directory of web fonts, where `QZ_FONT_DIRECTORY` names one. Its keys never leave the service. */
export class OutsideDirectory {
  readonly #address = process.env.QZ_FONT_DIRECTORY;
  /**
   * A missing first key still leaves one entry, so `#fetch` asks at least once; a missing second
   * one vanishes in `flat()`.
   */
  readonly #keys = [process.env.QZ_FONT_DIRECTORY_KEY ?? '', process.env.QZ_FONT_DIRECTORY_FALLBACK_KEY ?? []].flat();

  /** Nothing when none is set. */
  async list(): Promise<WebFamily[] | undefined> {
    return this.#address ? (await this.#fetch(this.#address)).map(({ family, variants }) => ({ family, variants })) : undefined;
  }

  async faces(family: string): Promise<WebFace[]> {
    const found = this.#address ? (await this.#fetch(this.#address)).find((item) => item.family === family) : undefined;
    // `700italic` gives weight 700 and italic; `regular` has no leading digits, so it gives 400
    // and normal.
    return Object.entries(found?.files ?? {}).map(([variant, url]) => ({
      url,
      weight: String(Number.parseInt(variant, 10) || 400),
      style: variant.endsWith('italic') ? 'italic' : 'normal',
    }));
  }

  readonly #fetch = once(async (address) => {
    for (const key of this.#keys) {
      const url = new URL(`/${directoryPath}?${new URLSearchParams({ key, sort: 'popularity' })}`, address);
      const answer = await fetch(url, { signal: AbortSignal.timeout(10_000) })
        .then((response) => response.json())
        .catch(() => undefined);
      // A timeout, a failed request or an answer of another shape leaves `data` undefined, and the
      // next key gets its turn.
      const { data } = listing.safeParse(answer);
      if (data) return data.items;
    }
    throw new Refusal('The directory of web fonts did not answer.', 502);
  });
}
