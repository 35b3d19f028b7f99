/** Takes a JSON object with `project` and `url`, and answers the file of a video of the web, which a window may not read itself. */
export const webVideoPath = 'webvideo';
