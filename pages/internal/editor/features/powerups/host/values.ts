/*
 * Keeps, reads and deletes the named values of a power-up through `QZ_PowerupManager`, for the
 * project the call came from. Values leave as text, strings unchanged and the rest as JSON. What
 * is read arrives as base64 of compressed bytes, is inflated, and is parsed where it is JSON.
 * After a change, co-editors are told the name of the value over the realtime channel, not the
 * value itself.
 */
import { QZ_PowerupManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { compress } from '#common/utils/compressed.ts';
import type { PowerupScope } from '#contract/managers/QZ_PowerupManager.ts';
import { type Asking, fail } from './asking.ts';

/**
 * Spread first in `putPublicData`, so a key the caller gives wins and each one left out is still
 * sent with its default.
 */
const noOptions = {
  isPublic: false,
  publicURL: null,
  pageId: null,
  itemId: null,
  isSaveURL: false,
  isDeleteSection: false,
  pinProjectId: null,
};

/** Answers the calls with which a power-up keeps values with the service. */
export const valueAnswers = {
  async getData({ powerup, project }: Asking, name: string): Promise<unknown> {
    const { installationid } = powerup;
    const isPublic = qz_main.PUBLIC ?? false;
    const packed = await QZ_PowerupManager.getStoreData(QZ_UserSession.getUser(), installationid, name, project.id, isPublic, true);
    // A null answer is passed on as it is; anything else has to be base64 of gzip or deflate data,
    // or the call rejects.
    return packed === null ? null : readValue(await inflate(packed));
  },

  async putData({ powerup, project, editor }: Asking, name: string, value: unknown, scope = 'project'): Promise<unknown> {
    // The scope comes from the caller as plain text. The check narrows it to `PowerupScope` before
    // anything is sent.
    if (!isScope(scope)) return fail('Data is kept for a “user”, a “team” or a “project”.');
    const { id, installationid } = powerup;
    const answer = await QZ_PowerupManager.putStoreData(
      QZ_UserSession.getUser(),
      installationid,
      name,
      writeValue(value),
      scope,
      project.id,
    );
    // Values of a single user concern no co-editor, so they are not announced. The identity check
    // comes after the await because the editor may hold another project by then.
    if (scope !== 'user' && editor.projectObj === project) qz_main.rtc?.announce('refreshPowerup', { powerupId: id, data: { name } });
    return JSON.parse(answer);
  },

  async deleteData({ powerup, project }: Asking, name: string): Promise<unknown> {
    const { id, installationid } = powerup;
    const answer = await QZ_PowerupManager.deleteStoreData(QZ_UserSession.getUser(), installationid, name, project.id);
    qz_main.rtc?.announce('refreshPowerup', { powerupId: id, data: { name } });
    return JSON.parse(answer);
  },

  async putPublicData({ powerup, project }: Asking, name: string, value: unknown, dataName = '', options: object = {}): Promise<unknown> {
    const text = writeValue(value);
    // A failed compression is no error here: `packed` stays undefined, the plain text is sent, and
    // `isEncoded` is false to say so.
    const packed = await compress(text).catch(() => undefined);
    const merged = JSON.stringify({ ...noOptions, ...options });
    const { id, installationid } = powerup;
    const [data, isEncoded] = [packed ?? text, packed !== undefined];
    const answer = await QZ_PowerupManager.putStorePublicData(
      name,
      data,
      'project',
      dataName,
      merged,
      isEncoded,
      installationid,
      project.id,
    );
    qz_main.rtc?.announce('refreshPowerup', { powerupId: id, data: { name } });
    return JSON.parse(answer);
  },
};

const isScope = (scope: string): scope is PowerupScope => ['user', 'team', 'project'].includes(scope);

/**
 * `JSON.stringify(undefined)` gives undefined and no text, so a missing value is written as
 * `null`.
 */
const writeValue = (value: unknown) => (typeof value === 'string' ? value : JSON.stringify(value ?? null));

/** A text that is no JSON stays one. */
function readValue(text: string): unknown {
  try {
    // The text `{"a":1}` comes back as an object, while `hello` does not parse and comes back as
    // the string.
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** The first byte tells which of the two framings it has. */
async function inflate(packed: string): Promise<string> {
  const bytes = Uint8Array.fromBase64(packed);
  // Gzip data starts with the byte 0x1f. Everything else is read as `deflate`, which for
  // `DecompressionStream` means the zlib framing, not raw deflate.
  const format = bytes[0] === 0x1f ? 'gzip' : 'deflate';
  return new Response(new Blob([bytes]).stream().pipeThrough(new DecompressionStream(format))).text();
}
