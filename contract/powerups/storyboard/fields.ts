/** What a field of the user's own holds. The last three hold the address of a file. */
export const frameFieldTypes = {
  text: { label: 'Text', icon: 'letter-t' },
  textarea: { label: 'Long Text', icon: 'align-left' },
  number: { label: 'Number', icon: 'number-123' },
  dropdown: { label: 'Dropdown', icon: 'selector' },
  checkbox: { label: 'Checkbox', icon: 'square-check' },
  date: { label: 'Date', icon: 'calendar' },
  audio: { label: 'Audio File', icon: 'music' },
  video: { label: 'Video File', icon: 'video' },
  pdf: { label: 'PDF File', icon: 'file-type-pdf' },
} as const satisfies Readonly<Record<string, { readonly label: string; readonly icon: string }>>;

export type FrameFieldType = keyof typeof frameFieldTypes;

/** A field that every frame has, beside those that all frames share. */
export interface FrameField {
  id: string;
  name?: string;
  type?: string;
  icon?: string;
  placeholder?: string;
  /** The choices of a dropdown. */
  options?: string[];
  isPreset?: boolean;
}

interface Preset {
  readonly name: string;
  readonly type: FrameFieldType;
  readonly icon: string;
  readonly placeholder?: string;
  readonly options?: readonly string[];
}

/** Ready-made fields. Frames keep their values under these keys; an imported script keeps its time codes in the first one. */
export const presetFields: Readonly<Record<string, Preset>> = {
  field1: { name: 'Time code', type: 'text', icon: 'clock', placeholder: '00:00:05' },
  shotSize: {
    name: 'Shot size',
    type: 'dropdown',
    icon: 'focus-2',
    options: ['Extreme wide', 'Wide', 'Full', 'Medium', 'Close-up', 'Extreme close-up'],
  },
  cameraAngle: {
    name: 'Camera angle',
    type: 'dropdown',
    icon: 'camera',
    options: ['Eye level', 'High angle', 'Low angle', "Bird's eye", 'Over the shoulder', 'Dutch angle'],
  },
  cameraMovement: {
    name: 'Camera movement',
    type: 'dropdown',
    icon: 'arrows-horizontal',
    options: ['Static', 'Pan', 'Tilt', 'Zoom', 'Dolly', 'Tracking', 'Handheld'],
  },
  duration: { name: 'Duration (seconds)', type: 'number', icon: 'alarm', placeholder: '5' },
  location: { name: 'Location', type: 'text', icon: 'map-pin', placeholder: 'Harbor, outside' },
  timeOfDay: { name: 'Time of day', type: 'dropdown', icon: 'sun', options: ['Dawn', 'Day', 'Dusk', 'Night'] },
  dialogue: { name: 'Dialogue', type: 'textarea', icon: 'message', placeholder: 'Who says what' },
  soundEffects: { name: 'Sound effects', type: 'text', icon: 'volume', placeholder: 'Waves, gulls' },
  music: { name: 'Music', type: 'audio', icon: 'music' },
};

/** The names of the art styles, by the keys that a brand guide stores. */
export const artStyles: Readonly<Record<string, string>> = {
  sketch: 'Pencil sketch',
  ink: 'Ink and wash',
  watercolor: 'Watercolor',
  comic: 'Comic book',
  cartoon: 'Cartoon',
  flat: 'Flat illustration',
  render: '3D render',
  photo: 'Photograph',
  noir: 'Black and white film',
};

/** Any other type shows as its own key. */
export const getFieldTypeLabel = (type: string): string => (isFieldType(type) ? frameFieldTypes[type].label : type);

export const isFieldType = (type: string): type is FrameFieldType => Object.hasOwn(frameFieldTypes, type);

export const choicesOf = (text: string): string[] =>
  text
    .split(',')
    .map((choice) => choice.trim())
    .filter(Boolean);
