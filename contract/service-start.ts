/** A line that the service writes for the program that has started it. */
export interface ServiceStart {
  /** The address of the service; missing when it cannot start. */
  url?: string;
  /** The service still starts, and a further line follows: until then all that is asked there waits. */
  isStarting?: boolean;
  /** What the user should know: why there is no service, or what has happened to the data. */
  notice?: string;
}
