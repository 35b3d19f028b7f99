/*
 * Asks the server to pack the generated pages of a prototype, fetches the zip from the address
 * that it answers with, and hands it to the browser as a download. Outside links and prototypes
 * without a complete pointer are turned away before anything is sent.
 */
import { withFrameKey } from '#common/frame-key.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { alert } from '#common/widgets/questions.ts';
import type { QZ_PrototypeLite_ID } from './QZ_PrototypeLite_ID.ts';

const failed = 'Could not export the prototype code.';
/**
 * Held weakly, so an entry does not keep a removed prototype in memory.
 */
const exporting = new WeakSet<QZ_PrototypeLite_ID>();

/** Saves the pages of a prototype as a zip. One export of each at a time. */
export async function exportCode(prototype: QZ_PrototypeLite_ID): Promise<void> {
  const { record, isOutside, cid, text: title } = prototype;
  if (isOutside) return alert('Code export is available for AI-generated prototypes, not embedded Figma links.');
  const { pointer } = record;
  if (!pointer?.entry || !pointer.version || !pointer.token) return alert('Generate a prototype first, then export it to code.');
  if (exporting.has(prototype)) return;
  exporting.add(prototype);
  display_ActionIndicator('Preparing code export…', 60_000);
  try {
    // A pointer without a list of screens counts as one screen, its entry page.
    const { version, entry, screens = [entry], token } = pointer;
    const reply = await fetch(withFrameKey(`${QZ_Global.getNodeServerURL()}/call/api/prototypelite/export/code`), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify({ cid: pointer.cid || cid, version, entry, screens, token, title }),
    });
    // A reply that is no JSON becomes an empty object, so it ends in the general message below.
    const answer = Object(await reply.json().catch(() => ({})));
    const file = answer.success === true && answer.url ? await fetch(answer.url) : undefined;
    if (!file?.ok) throw new Error(String(answer.error || failed));
    display_ActionIndicator('Code exported', 2000);
    downloadWithNotice(await file.blob(), `${prototype.getFrameTitle()}.zip`);
  } catch (error) {
    display_ActionIndicator('Export failed', 2000);
    // A failed fetch rejects with a TypeError, whose text means little to a user.
    await alert(error instanceof TypeError ? failed : (error as Error).message);
  } finally {
    exporting.delete(prototype);
  }
}
