import type { MainMessages } from '#contract/main/main-messages.ts';
import type { SharedValues } from '#contract/main/shared-values.ts';

/** What the updaters need of the running application, which may itself come from a pack: change it only together with `minShell`. */
export interface UpdateHost {
  share<Name extends keyof SharedValues>(name: Name, value: SharedValues[Name]): void;
  /** Tells all windows. */
  tell<Name extends keyof MainMessages>(name: Name, value: MainMessages[Name]): void;
  /** Closes every window that may hold work; false when the user keeps one. */
  closeWork(): Promise<boolean>;
  quit(): void;
  /** Quits, and starts the application anew. */
  relaunch(): void;
}
