import { QZ_Global } from '../../../../common/QZ_Global.ts';

/** Where the icon of a skill lies now. The service may be at another address than when it was chosen. */
export const iconAddress = (stored: string): string =>
  stored.replace(/^https?:\/\/[^/]+\/files\/(?=(?:recipes|skills|app\/lattico)\/)/, QZ_Global.getS3URL());
