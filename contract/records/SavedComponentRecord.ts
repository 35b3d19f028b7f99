/** Components that a project keeps under a name, to be placed again. */
export interface SavedComponentRecord {
  id: string;
  name: string;
  /** Their XML as a library. */
  data: string;
}
