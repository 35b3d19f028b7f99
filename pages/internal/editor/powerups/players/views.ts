/** The sides from which a model can be looked at, with the words for them. */
export const viewTypes = {
  autorotate: 'Auto Rotate',
  default: 'Default',
  front: 'Front',
  back: 'Back',
  left: 'Left',
  right: 'Right',
  top: 'Top',
  bottom: 'Bottom',
};

export type ViewType = keyof typeof viewTypes;

/** The view of a model. An empty one, and any other that is not known, turns by itself. */
export const viewTypeOf = (stored: string): ViewType => (Object.hasOwn(viewTypes, stored) ? (stored as ViewType) : 'autorotate');

const orbits: Partial<Record<ViewType, string>> = {
  front: '0deg 90deg auto',
  back: '180deg 90deg auto',
  left: '-90deg 90deg auto',
  right: '90deg 90deg auto',
  top: '0deg 0deg auto',
  bottom: '0deg 180deg auto',
};

export const orbitOf = (viewType: ViewType): string => orbits[viewType] ?? 'auto auto auto';
