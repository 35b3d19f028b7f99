import './images.css';
import { withOperations } from '#common/with-operations.ts';
import { LibraryState } from './LibraryState.ts';
import { imageListingOperations } from './listing.ts';
import { mediaOperations } from './media.ts';
import { imagePlacingOperations } from './placing.ts';
import { uploadingOperations } from './uploading.ts';
import { imageViewOperations } from './view.ts';

/** The pictures and other files of the open project. `pick()` asks the user for one, `addFiles()` stores some. */
export class ImageController extends withOperations(
  LibraryState,
  imageListingOperations,
  uploadingOperations,
  imagePlacingOperations,
  mediaOperations,
  imageViewOperations,
) {}

declare global {
  interface QZ_Main {
    imageController?: ImageController;
  }
}
