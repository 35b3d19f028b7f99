let isAvailable: boolean | undefined;

/** Whether WebGL works here. After a failure it is tried again, since the user may have changed that. */
export function webglAvailable(): boolean {
  isAvailable ||= probe();
  return isAvailable;
}

/** The context is given back at once: a window has only few of them. */
function probe(): boolean {
  try {
    const canvas = document.createElement('canvas');
    const context = canvas.getContext('webgl2') ?? canvas.getContext('webgl');
    context?.getExtension('WEBGL_lose_context')?.loseContext();
    return context !== null;
  } catch {
    return false;
  }
}
