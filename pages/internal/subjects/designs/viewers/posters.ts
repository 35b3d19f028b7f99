const width = 640;

/** The picture for the card of a video or a PDF; none for other files. */
export async function posterOf(file: File): Promise<File | undefined> {
  if (file.type.startsWith('video/')) return firstFrame(file);
  if (file.type !== 'application/pdf') return undefined;
  const { openPdf, drawPage } = await import('./pdf.ts');
  const task = openPdf(await file.arrayBuffer());
  try {
    return await fileOf(await drawPage(await (await task.promise).getPage(1), width));
  } finally {
    void task.destroy();
  }
}

/** The present frame of a video, as a picture. */
export function frameOf(video: HTMLVideoElement): Promise<File> {
  const canvas = Object.assign(document.createElement('canvas'), { width, height: (width * video.videoHeight) / video.videoWidth });
  canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
  return fileOf(canvas);
}

/** Many videos begin in black. */
async function firstFrame(file: File): Promise<File> {
  const video = Object.assign(document.createElement('video'), { src: URL.createObjectURL(file), muted: true, currentTime: 1 });
  try {
    await new Promise((resolve, reject) => {
      Object.assign(video, { onseeked: resolve, onerror: reject });
      setTimeout(reject, 5000);
    });
    return await frameOf(video);
  } finally {
    URL.revokeObjectURL(video.src);
  }
}

const fileOf = (canvas: HTMLCanvasElement) =>
  new Promise<File>((resolve, reject) =>
    canvas.toBlob((blob) => (blob ? resolve(new File([blob], 'frame.jpg')) : reject(new Error('There is no picture.'))), 'image/jpeg'),
  );
