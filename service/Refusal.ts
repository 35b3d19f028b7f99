/** What the asking person should read. Any other error stays in the service's own report. */
export class Refusal extends Error {
  constructor(
    message: string,
    /** What a path answers it with. */
    readonly status = 422,
  ) {
    super(message);
  }
}
