/*
 * Answers requests to upload a picture, chosen in the calling window, and to find the address for
 * a postal code.
 */
import { postalCodes } from '../services/customers/postal-codes';
import { picturesService } from '../services/pictures.service';
import { handle } from './register';

export function registerAppHandlers(): void {
  handle('app:uploadImage', ({ window }, folder) => picturesService.choose(window, folder), 'window');
  handle('app:findAddress', (_window, postalCode) => postalCodes.find(postalCode), 'staff');
}
