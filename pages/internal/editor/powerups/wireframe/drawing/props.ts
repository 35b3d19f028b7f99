import type { StyleKey } from './looks/style.ts';
import { listOf, num, numsOf, rowsOf, storedPropText } from './values.ts';

/** What a prop says besides its default. */
export interface PropOptions {
  /** The name in the panel, if that is not made of the key. */
  readonly label?: string;
  /** The names of the values of a choice. */
  readonly labels?: readonly string[];
  /** Bounds of a number in the panel. */
  readonly min?: number;
  readonly max?: number;
  /** The list whose items a number counts. */
  readonly of?: string;
  /** Paragraphs: Enter begins a new line. */
  readonly para?: true;
  /** Code: spaces and lines stay as typed. */
  readonly pre?: true;
  /** The face of code. */
  readonly font?: string;
  /** The numbers of a chart. */
  readonly series?: true;
  /** What an AI agent is told about it. */
  readonly hint?: string;
  /** Neither edited in place nor offered to AI agents. */
  readonly hidden?: true;
  /** AI agents are not told of it. */
  readonly auto?: true;
  /** AI agents are told of it once for all widgets. */
  readonly common?: true;
  /** The value that it takes when the widget's own style sets a field. */
  readonly follows?: { readonly [Key in StyleKey]?: string };
  /** The widget's `reshape` answers its changes. */
  readonly reshape?: true;
}

export interface Prop<Value = unknown> extends PropOptions {
  /** What a document leaves out. Changing it changes every saved screen. */
  readonly d: Value;
  readonly enum?: readonly string[];
  readonly icon?: true;
  readonly kind?: string;
  /** The widget's height follows its words. */
  readonly refit?: true;
}

type List = readonly string[];
type Table = readonly List[];
export type Plain = string | number | boolean | List | Table | readonly number[];

export type Widened<Value> = Value extends string
  ? string
  : Value extends number
    ? number
    : Value extends boolean
      ? boolean
      : Value extends readonly []
        ? List
        : Value extends readonly number[]
          ? readonly number[]
          : Value extends Table
            ? Table
            : List;

/** A prop by its default. A bare default will do where there is nothing else to say. */
export const prop = <const Value extends Plain>(d: Value, options: PropOptions = {}): Prop<Widened<Value>> =>
  ({ d, ...options }) as unknown as Prop<Widened<Value>>;

/** A prop that is one of these values, the first one unless told otherwise. */
export const choiceProp = <const Value extends string>(
  values: readonly Value[],
  options: PropOptions & { d?: Value } = {},
): Prop<Value> => ({
  d: values[0] as Value,
  ...options,
  enum: values,
});

export const iconProp = (d = '', options: PropOptions = {}): Prop<string> => ({ d, ...options, icon: true });
export const iconsProp = (d: List, options: PropOptions = {}): Prop<List> => ({ d, ...options, icon: true });
/** Which item of a list is the chosen one. */
export const indexOf = (of: string, d = 0): Prop<number> => ({ d, of });

/** The descriptions of a widget's props by their keys. */
export type DescribedProps = Readonly<Record<string, Prop>>;

export function propKind({ kind, icon, enum: values, d }: Prop): string {
  if (kind) return kind;
  if (icon) return Array.isArray(d) ? 'icon[]' : 'icon';
  if (values) return values.join('|');
  if (!Array.isArray(d)) return typeof d;
  return Array.isArray(d[0]) ? 'string[][]' : typeof d[0] === 'number' ? 'number[]' : 'string[]';
}

/** The props with the address of a picture, and with what is cut off it. */
export const pictureKey = 'src';
export const crop = 'crop';

export const pictureProp = prop('', { label: 'Picture' });

/** Whether people type words into a prop. */
export const isWordsProp = (key: string, each: Prop): boolean =>
  ['string', 'string[]', 'string[][]'].includes(propKind(each)) && !each.hidden && key !== pictureKey;

/** A stored value as the prop takes it; one of the wrong kind gives way to the default. */
export function storedValue({ d, enum: values }: Prop, stored: unknown): unknown {
  if (stored === undefined || stored === null) return copy(d);
  if (values) return values.includes(storedPropText(stored)) ? storedPropText(stored) : d;
  if (typeof d === 'boolean') return [true, 'true', 1, '1'].includes(stored as never);
  if (typeof d === 'number') return num(stored, d);
  if (Array.isArray(d)) return Array.isArray(stored) || typeof stored === 'string' ? stored : copy(d);
  return storedPropText(stored);
}

const copy = (value: unknown): unknown => (Array.isArray(value) ? value.map(copy) : value);

/** All props as a widget draws them: lists and tables are read, however they were stored. */
export function drawnValues(described: DescribedProps, stored: Readonly<Record<string, unknown>> = {}): Record<string, unknown> {
  const values: Record<string, unknown> = {};
  for (const key in described) {
    const each = described[key] as Prop;
    const value = stored[key];
    // Drawing changes no list, so it may have the default itself.
    if (value === undefined || value === null) values[key] = each.d;
    else values[key] = Array.isArray(each.d) ? readList(propKind(each), storedValue(each, value)) : storedValue(each, value);
  }
  return values;
}

const readList = (kind: string, value: unknown) =>
  kind === 'string[][]' ? rowsOf(value) : kind === 'number[]' ? numsOf(value) : listOf(value);
