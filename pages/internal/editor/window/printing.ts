import './print.css';
import { doAllThatIsDue } from '#common/utils/next-frame.ts';
import type { EditorController } from '../canvas/EditorController.ts';

/** The open page is printed on a sheet of its size, which the browser fits to the paper. */
export function followPrinting(editor: EditorController): void {
  const options = { signal: editor.lifetime };
  const sheet = new CSSStyleSheet();
  const prepare = () => {
    const { width, height } = editor.pageSize;
    sheet.replaceSync(`@page open-page { size: ${width}px ${height}px; margin: 0 }`);
    document.adoptedStyleSheets.push(sheet);
    // Also what lies far from the view, and right after a zoom.
    editor.paintAll();
    for (const page of editor.loadedPages) page.setDrawnArea({ x: 0, y: 0, width, height });
    doAllThatIsDue();
  };
  const finish = () => {
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter((each) => each !== sheet);
    editor.widenDrawnArea();
  };
  addEventListener('beforeprint', prepare, options);
  addEventListener('afterprint', finish, options);
}
