/** The record of the signed-in user, as the sign-in page keeps it. */
export type SignedInUser = Readonly<Record<string, unknown>>;

export interface LoginOperations {
  /** The main process keeps the record for the local agent endpoints. */
  reportLogin(user: SignedInUser): Promise<void>;
  /** What was reported last, for windows that open after the sign-in. */
  signedInUser(): Promise<SignedInUser | undefined>;
}
