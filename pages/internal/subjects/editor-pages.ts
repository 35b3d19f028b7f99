export const wireframingPage = 'editor.html';
export const boardPage = 'mindcove-editorview.html';

/** Whether a window with this address is one of the two editors. */
export const isEditorPage = (address: string): boolean => [wireframingPage, boardPage].some((page) => address.startsWith(page));
