/** A placeholder for the folder of a local project, which is another one each time the file is opened. */
export const folderMark = '/qzvar/qzfolders';

/**
 * Finds in a text the whole addresses of pictures of the service's projects, each with its path in the project's folder. An address that
 * stands within another one begins anew, so nothing is looked at often.
 */
export const libraryAddress = /https?:\/\/(?:\/?[\w.:-]){1,200}\/app\/lattico\/company\/[\w-]+\/projects\/[\w-]+\/(images\/[\w-][\w.-]*)/g;
