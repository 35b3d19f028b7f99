/** The document of a video: a design whose pages are its scenes. Nothing here needs a window. */
export { videoChanges } from './video/changes.ts';
export {
  type DescribedScene,
  lookOfScene,
  type ScenePicture,
  sceneLayouts,
  secondsToSay,
  timeFor,
  type VideoLook,
} from './video/described.ts';
export { DEFAULT_DUR, hasRecording, MAX_TOTAL, readVideo, sceneDur } from './video/document.ts';
export { entranceFor } from './video/entrances.ts';
export { fromScenes, tidyGen, unstack } from './video/generated.ts';
export { keepMedia, keepSound } from './video/keeping.ts';
export { boxFor, type MediaOrder } from './video/made.ts';
export { type ClipElement, clipLength, clipsApart, lengthFor, type Recorded, takeWebClips, type WebClip } from './video/recordings.ts';
export { shapeFor, sizeOfTemplate, type VideoTemplate, videoTemplate } from './video/templates.ts';
