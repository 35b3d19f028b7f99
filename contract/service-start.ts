/** A line that the service writes for the program that has started it. */
export interface ServiceStart {
  /** Where it listens; missing when it cannot start. */
  url?: string;
  /** It comes with a further line: until then all that is asked there waits. */
  isStarting?: boolean;
  /** What the user should know: why there is no service, or what has happened to the data. */
  notice?: string;
}
