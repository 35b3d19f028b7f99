import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { uploadFile } from '#common/remote.ts';
import { guidGenerator } from '#common/utils/ids.ts';

interface SentPicture {
  readonly uid: string;
  readonly imageUrl: string;
  readonly fileName: string;
}

/** Sends a picture that the assistant is to see, and answers where it lies for a while. Without a project, one is about to be made. */
export async function uploadPromptPicture(file: File, project: string, company: string, signal?: AbortSignal): Promise<SentPicture> {
  const uid = guidGenerator();
  const fileName = file.name || uid;
  const fields = {
    company,
    size: String(Math.floor(file.size / 1024)),
    username: QZ_UserSession.getUser().username,
    project,
    name: 'Html 5 File API/FormData',
    filename: fileName,
    screenshot2wireframe: 'true',
    uid,
    mime: file.type,
  };
  const answer = await uploadFile(project ? 'upload' : 'startupload', fields, file, signal).catch((error: Error) => {
    if (signal?.aborted) throw new DOMException('Upload was canceled', 'AbortError');
    throw new Error(error.message.trim() === 'invalid' ? invalid : 'Failed to upload the image file');
  });
  if (answer.trim() === 'invalid') throw new Error(invalid);
  return { uid, imageUrl: passingAddress(uid), fileName };
}

/** The reason why the assistant cannot have a picture, if it is too large. */
export const pictureTooLarge = ({ size }: File): string | undefined =>
  Math.floor(size / 1024) / 1000 > 50 ? 'File size cannot exceed 50 MB' : undefined;

/** The address at which an attached picture is stored for a while. Only the service reads it there. */
export const passingAddress = (uid: string): string => `${QZ_Global.getS3URL()}deleted/${uid}`;

const invalid = 'Uploaded file is invalid';
