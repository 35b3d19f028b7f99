import { productionBucket, QZ_Global } from '../QZ_Global.ts';

/** The host that serves every bucket under a path of its name. */
const storageHost = 'storage.quazel.example';

export const isProduction = (): boolean => QZ_Global.getS3Bucket() === productionBucket;

/** A local service keeps everything in its one store, whichever host serves it in production. */
const at = (host: string, path: string) => `${isProduction() ? `https://${host}/` : QZ_Global.getS3URL()}app/lattico/${path}`;

/** The address of a path in the asset store, by the host that serves it. */
export const assetURL = {
  cdn: (path: string): string => `${QZ_Global.getS3CdnURL()}app/lattico/${path}`,
  storage: (path: string): string => `${QZ_Global.getS3URL()}app/lattico/${path}`,
  bucket: (path: string): string => at(QZ_Global.getS3Bucket(), path),
  bucketPath: (path: string): string => at(`${storageHost}/${QZ_Global.getS3Bucket()}`, path),
  production: (path: string): string => at(productionBucket, path),
};

/** The address of a path of the artwork libraries, such as "svg/default/home.svg". The store build brings them along. */
export const artworkURL = (path: string): string =>
  globalThis.QZ_ISMAS ? `${location.origin}/images/library/${path}` : assetURL.cdn(path);

interface ProjectImage {
  id: string | null;
  clientid: string | null;
  projectid: string | null;
}

export const projectImageURL = ({ id, clientid, projectid }: ProjectImage): string =>
  assetURL.cdn(`company/${clientid}/projects/${projectid}/images/${id}`);

/** A vector picture is its own thumbnail. */
export const projectThumbnailURL = ({ id, clientid, projectid }: ProjectImage): string =>
  projectImageURL({ id: id?.includes('.svg') ? id : `thumbnails/${id}`, clientid, projectid });
