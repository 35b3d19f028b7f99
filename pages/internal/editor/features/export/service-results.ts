import { QZ_Global } from '#common/QZ_Global.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import type { ExportResult } from './ExportState.ts';

/** A new key for an exported file: nobody can tell it from that of a page or a project. */
export const newExportKey = (extension: string, id = guidGenerator()): string =>
  `app/lattico/fileexport/${extension === 'pdf' ? 'Export_' : ''}${id}.${extension}`;

/** The result that a job of the service has left under its key. Throws when the job says that it has failed. */
export function serviceResult(answer: unknown, key: string): ExportResult & { source: string } {
  if (!answer || answer === 'fail') throw new Error('The service could not make the file.');
  return { source: QZ_Global.getS3URL() + key, extension: key.slice(key.lastIndexOf('.') + 1) };
}
