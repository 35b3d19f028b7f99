import type { OutputType } from '#contract/skills.ts';
import type { AppliedKit } from './applied-kit.ts';

/** The target to which a kit is applied: the conversation with Veka, a prompt of a component, or a question that it answers. */
export interface KitTarget {
  /** The id of the kit that is there, or nothing. */
  readonly applied: string;
  /** The keys of what is made there; nobody knows that of a conversation. */
  makes?(types: Readonly<Record<string, OutputType>>): readonly string[];
  /** A question takes the kit as it is. */
  readonly pick?: (id: string) => unknown;
  apply(kit: AppliedKit): void;
  remove(): void;
}
