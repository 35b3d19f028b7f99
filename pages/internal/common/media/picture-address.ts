import { QZ_Global } from '../QZ_Global.ts';
import { artworkURL, projectImageURL } from '../records/asset-addresses.ts';
import { fetchFromService } from '../remote.ts';
import { outsidePictures, seenThroughService } from './outside-picture.ts';

/** The address of the picture that an `imageID` names; empty for none, and for an id that would lead out of its folder. */
export function pictureAddress(imageID: unknown): string {
  if (typeof imageID !== 'string') return '';
  if (/^https?:\/\//i.test(imageID)) return imageID;
  if (/(^|\/)\s*\.\.|[\\?#%\t\r\n]/.test(imageID)) return '';
  if (/\/(svg|illustrations|shapes)\//.test(imageID)) return artworkURL(imageID.replace(/^\//, ''));
  if (/lattico\/store\/|components\/imagecomp\/placeholder\.jpg/.test(imageID)) return `${QZ_Global.getS3CdnURL()}app/${imageID}`;
  return isLibraryID(imageID) ? inLibrary(imageID) : '';
}

/**
 * The present address of a stored one. A picture of a project's library lies in that of a copy, on another host or where a file is
 * unpacked.
 */
export function addressNow(stored: string): string {
  const [, , folder, id] =
    /(?:\/lattico\/company\/[^/]+\/projects\/[^/]+|\/([\w-]+)\/\1)\/images\/(thumbnails\/)?([^/?#]+)$/.exec(stored) ?? [];
  if (folder && id) return thumbnailAddress(id);
  return /^data:image\//.test(stored) ? stored : pictureAddress(id ?? stored);
}

/** The address from which a stored picture is shown. */
export const shownAddress = (stored: string): string => seenThroughService(addressNow(stored));

/** The address under which data of the project refers to a picture of its library. A file is unpacked elsewhere each time it is opened. */
export const lastingAddress = (id: string): string => (qz_main.fileProjDir ? id : pictureAddress(id));

/** The address of a picture's thumbnail in the open project's library. A vector picture is its own thumbnail. */
export const thumbnailAddress = (id: string): string => (isLibraryID(id) ? inLibrary(id.endsWith('.svg') ? id : `thumbnails/${id}`) : '');

/** The address of a picture's middle size, which the service makes; empty in a project file, which has none. */
export const middleAddress = (id: string): string =>
  isLibraryID(id) && !id.endsWith('.svg') && !qz_main.fileProjDir ? inLibrary(`middle/${id}`) : '';

export const isLibraryID = (id: string): boolean => /^[\w-][\w.-]*$/.test(id);

/** Fetches what lies there. The folder of a project file is served by the application itself, anything of the service needs the user's proof. */
export const fetchFile = (address: string, options?: RequestInit): Promise<Response> =>
  address.startsWith('/') ? fetch(address, options) : fetchFromService(address, options);

/**
 * The `crossorigin` with which an `img` has to load an address so that a canvas may read it; null where only the other host could allow
 * that.
 */
export const crossOriginOf = (address: string): 'use-credentials' | null =>
  [QZ_Global.getS3CdnURL(), outsidePictures()].some((own) => address.startsWith(own)) ? 'use-credentials' : null;

/** Loads a picture. Rejects when the address holds none. */
export function loadPicture(address: string, crossOrigin: string | null = crossOriginOf(address)): Promise<HTMLImageElement> {
  return new Promise((resolve, reject) => {
    const picture = Object.assign(new Image(), { crossOrigin, src: address });
    picture.onload = () => resolve(picture);
    picture.onerror = () => reject(new Error(`Could not load ${address}`));
  });
}

function inLibrary(id: string): string {
  const { fileProjDir, editorController } = qz_main;
  if (fileProjDir) return `${fileProjDir}/images/${id}`;
  const project = editorController?.projectObj;
  return project ? projectImageURL({ id, clientid: project.company, projectid: project.id }) : '';
}
