import { readStored, removeStored, writeStored } from '#common/utils/storage.ts';

const [newKey, tourKey] = ['qzNewWireframe', 'qzDrawingTour'];

/** The window of a new wireframe offers the first steps, also when it is opened again before anything is drawn. */
export const noteNewWireframe = (id: string): void => writeStored(newKey, id);
export const isNewWireframe = (id: string): boolean => readStored(newKey) === id;
export const forgetNewWireframe = (): void => removeStored(newKey);

/** The next new wireframe has its user draw something and play it. */
export const askForTour = (): void => writeStored(tourKey, true);

export function takeTour(): boolean {
  const isWanted = readStored(tourKey) === true;
  removeStored(tourKey);
  return isWanted;
}
