export interface AutomationOperations {
  /** Has a hidden window draw what the user's automations have made, unless one does so already. */
  drawAutomations(): Promise<void>;
}
