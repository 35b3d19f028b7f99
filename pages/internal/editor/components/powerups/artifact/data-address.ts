import type { Picked } from '../../../../../../contract/powerups/artifact/messages.ts';
import { pictureAddress } from '../../../../common/media/picture-address.ts';

/** An application of the library reaches no project: it is given the files themselves. */
export async function withContents({ items }: Picked): Promise<Picked> {
  return { items: await Promise.all(items.map(async (item) => ({ ...item, url: await dataAddress(item.url) }))) };
}

/** The content of a file of the project, as an address that any page can read. */
export async function dataAddress(reference: string): Promise<string> {
  if (!reference.startsWith('qzlib:')) return reference;
  const reply = await fetch(pictureAddress(reference.slice(6)), { credentials: 'include' });
  if (!reply.ok) throw new Error('This picture is not there any more.');
  const picture = await reply.blob();
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener('load', () => resolve(String(reader.result)));
    reader.addEventListener('error', () => reject(reader.error));
    reader.readAsDataURL(picture);
  });
}
