/*
 * Uploads a picture under a fresh id and returns the address made from that id, not one read from
 * the answer.
 */
import { QZ_Global } from '../../common/QZ_Global.ts';
import { QZ_UserSession } from '../../common/QZ_UserSession.ts';
import { uploadFile } from '../../common/remote.ts';
import { guidGenerator } from '../../common/utils/ids.ts';

/** Sends a picture that the assistant is to see, and answers where it lies for a while. */
export async function uploadPicture(file: File, project: string, company: string): Promise<{ imageUrl: string; fileName: string }> {
  const uid = guidGenerator();
  const fileName = file.name || uid;
  // The size is in whole units of 1024 bytes, rounded down: 1500 bytes are sent as "1".
  const fields = {
    ...{ company, size: String(Math.floor(file.size / 1024)), username: QZ_UserSession.getUser().username, project },
    ...{ name: 'Html 5 File API/FormData', filename: fileName, screenshot2wireframe: 'true', uid, mime: file.type },
  };
  const answer = await uploadFile('upload', fields, file).catch((error: Error) => {
    throw new Error(error.message.trim() === 'invalid' ? invalid : 'Failed to upload the image file');
  });
  // A refusal can also arrive as a normal answer, so it is checked here as well as in the `catch`.
  if (answer.trim() === 'invalid') throw new Error(invalid);
  return { imageUrl: `${QZ_Global.getS3URL()}deleted/${uid}`, fileName };
}

const invalid = 'Uploaded file is invalid';
