declare global {
  /**
   * The one main object of a page. Each controller adds its member in its own file, beside its class:
   * required when the boot of its window sets it, optional when it arrives later.
   */
  interface QZ_Main {}

  var qz_main: QZ_Main;
}

export {};
