/** The document of a design, and of a video: what it holds, how it is read, and what can be done to it. Nothing here needs a window. */
export { clipLayout, type DesignRect, imageRect } from './design/boxes.ts';
export { designChanges, type ElementFields } from './design/changes.ts';
export {
  cleanFill,
  contrast,
  type DesignFill,
  fillColor,
  fillColors,
  hex6,
  inkOn,
  isColor,
  luminanceOf,
  mixHex,
  PATTERNS,
} from './design/colors.ts';
export { connectEnds } from './design/connecting.ts';
export { elementsWithNewIds, takenIds } from './design/copies.ts';
export {
  cleanDoc,
  cleanPage,
  type DesignDocument,
  type DesignPage,
  designForm,
  hasIds,
  MAX_PAGES,
  pageOf,
  saveForm,
} from './design/document.ts';
export {
  cleanEl,
  type DesignElement,
  type ElementOf,
  type ElementShadow,
  type ElementType,
  FONT_NAME,
  isKnownType,
  TYPES,
} from './design/elements.ts';
export { castId, cleanId, guid, safeId } from './design/ids.ts';
export { chosenElements, type ElementPlacement, groupId, labelsOf } from './design/layers.ts';
export { LINE_STYLES, lineBand, lineReach, routeConnector, routeConnectors } from './design/lines.ts';
export { beforeFirst, copyPage, fromTemplate, pageRoom } from './design/pages.ts';
export type { Crop, DesignPicture } from './design/pictures.ts';
export {
  FORMAT_GROUPS,
  joinSizes,
  type PaperSize,
  PRESETS,
  paperOf,
  preset,
  presetOfSize,
  type SizePreset,
  sizeCalled,
  VIDEO_PRESETS,
  wordsOfSize,
} from './design/presets.ts';
export { encodeQr } from './design/qr.ts';
export { MAX_SIDE, MIN_SIDE, resizePage, scaleElement } from './design/resizing.ts';
export {
  ANIM,
  type Anim,
  CAPTION_STYLES,
  type CameraMove,
  cleanAnim,
  cleanCam,
  cleanLook,
  cleanTrans,
  cleanVideo,
  cleanVo,
  type ElementEntrance,
  type Motion,
  type Music,
  type PictureLook,
  type Transition,
  type VideoSettings,
  VOICES,
  type Voice,
} from './design/scenes.ts';
export { covers, docColors, textColorFor, usedFill, usedFont } from './design/used.ts';
