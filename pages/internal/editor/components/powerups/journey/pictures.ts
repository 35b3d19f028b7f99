import type { Journey } from '../../../../../../contract/powerups/journey.ts';
import { assetURL } from '../../../../common/records/asset-addresses.ts';

/** An icon of the libraries by its path, on whatever host they are now; any other address stays. */
export const iconPath = (address: string): string => /\/svg\/[\w-]+\/[^/?#]+\.svg$/.exec(address)?.[0] ?? address;

/** The files of the project's library among the pictures. */
export function filesIn({ sections }: Pick<Journey, 'sections'> = { sections: [] }): string[] {
  const addresses = sections.flatMap(({ items }) => Object.values(items).map(({ imgurl = '' }) => imgurl));
  const ids = addresses.map((address) => /(?:^|\/projects\/[^/]+\/images\/)([\w-][\w.-]*)$/.exec(address)?.[1] ?? '');
  return [...new Set(ids.filter(Boolean))];
}

/** What a cell stores of a picture of the project's library. A file of this machine is unpacked elsewhere each time it is opened. */
export function pictureAddressOf(id: string): string {
  const { company, id: projectid } = qz_main.editorController?.projectObj ?? {};
  return qz_main.fileProjDir ? id : assetURL.storage(`company/${company}/projects/${projectid}/images/${id}`);
}
