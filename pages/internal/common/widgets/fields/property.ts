/** A value that a control shows, and the way to write a new one. */
export interface Property<Value> {
  /** `undefined` where the selected components differ: the control then shows "Mixed". */
  readonly value: Value | undefined;
  /** Called once for one change, however long the user spins, drags or types. */
  readonly write: (value: Value) => void;
  /** Shows a value that still changes, without storing it; a `write` follows. */
  readonly preview?: (value: Value) => void;
  /** The value apart from a preview, which ends with it: others may have changed it meanwhile. */
  readonly stored?: () => Value | undefined;
}

export interface ColorProperty extends Property<string> {
  /** The colour is stored without an opacity, so none is offered. */
  readonly isOpaque?: boolean;
}

/** The options of all controls about their place in a panel. */
export interface ControlPlacing {
  /** The id of the input itself, for code that reaches the control from outside. */
  readonly id?: string;
  /** How many of the four columns of a section the control takes: `wide` all, `narrow` one, otherwise two. */
  readonly width?: 'wide' | 'narrow';
  readonly disabled?: boolean;
}

export const widthClass = ({ width }: ControlPlacing): string => (width ? `is-${width}` : '');
