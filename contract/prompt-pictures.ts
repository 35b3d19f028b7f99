/** The path at which pictures for coding tools are posted, and the folder in which they lie. */
export const promptPicturePath = 'promptpictures';
