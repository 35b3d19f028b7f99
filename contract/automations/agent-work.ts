/** Something that a user's own agent is to write for an automation. */
export interface AgentWork {
  readonly id: string;
  /** The user whose agent does the work. This never leaves the service. */
  readonly username: string;
  /** The form of the answer, as a JSON schema. */
  readonly schema: string;
  readonly instructions: string;
  readonly words: string;
  readonly content?: string | undefined;
  readonly examples: readonly { readonly words: string; readonly content?: string; readonly answer: unknown }[];
}
