import { assetURL } from '#common/records/asset-addresses.ts';
import type { Journey } from '#contract/powerups/journey.ts';
import { libraryFiles } from '../base/pictures.ts';

/** The files of the project's library among the pictures. */
export function journeyFiles({ sections }: Pick<Journey, 'sections'> = { sections: [] }): string[] {
  return libraryFiles(sections.flatMap(({ items }) => Object.values(items).map(({ imgurl = '' }) => imgurl)));
}

/** What a cell stores of a picture of the project's library. A file of this machine is unpacked elsewhere each time it is opened. */
export function pictureAddressOf(id: string): string {
  const { company, id: projectid } = qz_main.editorController?.projectObj ?? {};
  return qz_main.fileProjDir ? id : assetURL.storage(`company/${company}/projects/${projectid}/images/${id}`);
}
