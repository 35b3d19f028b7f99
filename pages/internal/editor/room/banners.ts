import type { RoomController } from './RoomController.ts';

/** How long the window says that it is back, in milliseconds. */
const onlineTime = 3000;

/** Shows whether the machine is connected. `room-covers.ts` of the window draws it. */
export const bannerOperations = {
  showOfflineBanner(): void {
    this.banner = 'offline';
    this.offlineSessionID.push(this.sessionID);
    qz_main.imageController?.closeImageEditor();
    this.editor.redraw();
  },

  showOnlineBanner(): void {
    this.banner = 'online';
    qz_main.imageController?.offerImageEditor();
    setTimeout(() => this.banner === 'online' && this.hideBanners(), onlineTime);
    this.editor.redraw();
  },

  hideBanners(): void {
    this.banner = null;
    this.editor.redraw();
  },
} satisfies ThisType<RoomController>;
