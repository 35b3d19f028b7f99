import type { ClipKind, ClipPart } from '#contract/clips.ts';

/** Puts a clip into the box of whose key this is, as the extension does. */
export async function giveClip(key: string, label: string, kind: ClipKind, parts: Partial<Record<ClipPart, BlobPart>>): Promise<void> {
  const [service = '', secret = ''] = key.split('#');
  const uid = crypto.randomUUID();
  const post = async (path: string, body: BodyInit) => {
    const response = await fetch(service + path, { method: 'POST', body, headers: { Origin: 'chrome-extension://abcdef' } });
    if (!response.ok) throw new Error(await response.text());
  };
  await post('clips/state', JSON.stringify({ key: secret, version: '1.0.0' }));
  for (const [part, content] of Object.entries(parts)) {
    const form = new FormData();
    for (const [name, value] of Object.entries({ key: secret, uid, part })) form.set(name, value);
    form.set('fileToUpload', new File([content], part));
    await post('clips/part', form);
  }
  const clip = { uid, kind, label, host: 'fern.co', url: 'https://fern.co/', thumb: '', prompt: '', durationMs: 0, w: 120, h: 40 };
  await post('clips/add', JSON.stringify({ key: secret, clip }));
}
