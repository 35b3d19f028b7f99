import type { AutomationOperations } from './automations.ts';
import type { DialogOperations, DialogPageOperations } from './dialogs.ts';
import type { FileOperations } from './files.ts';
import type { FilmingOperations } from './filming.ts';
import type { LoginOperations } from './login.ts';
import type { MeasuringOperations } from './measuring.ts';
import type { PictureOperations } from './pictures.ts';
import type { ServiceOperations } from './services.ts';
import type { SharedValueOperations } from './shared-values.ts';
import type { SheetOperations } from './sheets.ts';
import type { UpdateOperations } from './updates.ts';
import type { WindowOperations } from './windows.ts';

/**
 * All that a page can ask of the main process: `await shell.openWindow('editor.html')`.
 * Each topic is one interface here and one object in `app/operations/`, and each operation is as narrow as its use.
 */
export interface MainOperations
  extends AutomationOperations,
    WindowOperations,
    DialogOperations,
    DialogPageOperations,
    FileOperations,
    FilmingOperations,
    LoginOperations,
    MeasuringOperations,
    PictureOperations,
    ServiceOperations,
    SheetOperations,
    UpdateOperations,
    SharedValueOperations {}
