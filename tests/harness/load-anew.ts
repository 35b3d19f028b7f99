import { vi } from 'vitest';

// The last test file ran in the same process. Our own modules load anew: some of them end with their file what its tests share.
vi.resetModules();
