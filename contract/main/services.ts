export interface ServiceOperations {
  /**
   * Has the application work with the service of a team, at an address as people write it, or with an empty one with its own again. Whoever is
   * signed in is signed out before. Answers what is wrong, and nothing when all windows have the new service.
   */
  useService(address: string): Promise<string>;
}
