import './framed-page.css';

/** A message from a page to the window that frames it. */
export interface Told {
  readonly cmd?: string;
  readonly error?: unknown;
}

/** Lays a page of ours over the window. Answers with which of these commands it has ended, and nothing when the user has closed it. */
export async function framePage(id: string, label: string, address: string, ends: readonly string[]): Promise<Told> {
  const box = Object.assign(document.createElement('dialog'), { id, className: 'qz-whole framed-page', ariaLabel: label });
  const frame = Object.assign(document.createElement('iframe'), { title: label, src: address });
  box.append(Object.assign(document.createElement('i'), { className: 'qz-spinner' }), frame);
  document.body.append(box);
  box.showModal();

  const end = new AbortController();
  const told = await new Promise<Told>((resolve) => {
    box.addEventListener('close', () => resolve({}), { signal: end.signal });
    const hear = ({ source, origin, data }: MessageEvent) => {
      if (source !== frame.contentWindow || origin !== location.origin) return;
      // The page says first that it has something to show.
      if (ends.includes(data?.cmd)) resolve(data);
      else box.classList.add('qzWSAFDone');
    };
    addEventListener('message', hear, { signal: end.signal });
  });
  end.abort();
  box.close();
  box.remove();
  return told;
}
