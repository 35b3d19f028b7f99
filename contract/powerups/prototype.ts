import { isPlainData, isRecord } from '../plain-data.ts';

/** The place where a prototype that the AI has made is stored. */
export interface PrototypePointer {
  /** The component that it was made for. That of a copy keeps it. */
  readonly cid: string;
  readonly version: string;
  /** The page that opens first. */
  readonly entry: string;
  readonly screens?: readonly string[];
  readonly token: string;
  readonly path: string;
}

/** The screen of each device, in pixels. */
export const DEVICES = {
  mobile: { w: 390, h: 844, label: 'Phone' },
  tablet: { w: 834, h: 1112, label: 'Tablet' },
  desktop: { w: 1280, h: 800, label: 'Desktop' },
} as const;

export type DeviceType = keyof typeof DEVICES;

export const isDevice = (value: unknown): value is DeviceType => typeof value === 'string' && Object.hasOwn(DEVICES, value);

/** What the component of a prototype stores. */
export interface PrototypeRecord {
  pointer?: PrototypePointer;
  deviceType?: DeviceType;
  /** A prototype of a design tool, which shows in place of one that was made here. */
  figmaUrl?: string;
  /** The frames of the board that it is made from, in their order. */
  frameRefs?: readonly string[];
}

/** What is no record reads as an empty one. */
export function readPrototype(value: unknown): PrototypeRecord {
  if (!isRecord(value) || !isPlainData(value)) return {};
  const { pointer, deviceType, figmaUrl, frameRefs, ...rest } = value;
  return {
    ...rest,
    ...(isRecord(pointer) && { pointer: pointer as unknown as PrototypePointer }),
    ...(isDevice(deviceType) && { deviceType }),
    ...(typeof figmaUrl === 'string' && figmaUrl && { figmaUrl }),
    ...(Array.isArray(frameRefs) && { frameRefs: frameRefs.map(String) }),
  };
}

export const prototypeChanges = {
  /** Sets the given fields. */
  setrecord(record: PrototypeRecord, fields: { readonly [Name in keyof PrototypeRecord]: PrototypeRecord[Name] | undefined }): void {
    Object.assign(record, fields);
  },
};

/** The path of a prototype below the address of the service; empty when it has none. */
export function prototypePath(pointer: PrototypePointer | undefined): string {
  if (!pointer?.path || !pointer.entry || !pointer.token) return '';
  const [cid, version, entry, token] = [pointer.cid, pointer.version, pointer.entry, pointer.token].map((each) => encodeURIComponent(each));
  return `prototype/${cid}/${version}/${entry}?t=${token}`;
}

/** The device that most of these frames are drawn for, with the largest width among them. */
export function deviceFromFrames(frames: readonly { readonly width?: unknown }[]): { type: DeviceType; width: number } | null {
  const widths = frames.map(({ width }) => Math.trunc(Number(width)) || 0).filter((width) => width > 0);
  const classOf = (width: number): DeviceType => (width <= 500 ? 'mobile' : width <= 1024 ? 'tablet' : 'desktop');
  const classes = (['desktop', 'tablet', 'mobile'] as const).map((type) => ({
    type,
    all: widths.filter((width) => classOf(width) === type),
  }));
  const [most] = classes.toSorted((one, other) => other.all.length - one.all.length);
  return most && most.all.length > 0 ? { type: most.type, width: Math.max(...most.all) } : null;
}

/** What passes between the page of a prototype and whoever shows it: JSON text, with this id. */
export const prototypeMessages = 'qz_prototype';

/** What the page says, each with `type` "proto". */
export interface FromPrototype {
  ready: object;
  screens: { readonly index: number; readonly count: number; readonly screen: string };
  /** The user wants an element changed. */
  editrequest: PickedElement;
  ai: { readonly prompt: string; readonly reqid: string };
  /** What the board takes instead of the page: a key, and the wheel where that zooms. */
  key: KeyboardEventInit;
  zoom: { readonly deltaY: number; readonly ctrlKey: boolean; readonly metaKey: boolean; readonly x: number; readonly y: number };
}

/** What it hears. */
export interface ToPrototype {
  selectMode: { readonly value: boolean };
  /** "prev" and "next" go round; anything else is the id of a screen. */
  navigate: { readonly to: string };
  answer: { readonly reqid: string; readonly error: string | null; readonly result?: unknown };
}

export interface PickedElement {
  /** The id of its screen. */
  readonly screen: string;
  readonly label: string;
  readonly selector: string;
  readonly html: string;
  /** The number of the element in the page. */
  readonly qzid: string;
}
