/** The media of a class. It brings the WebRTC client along: keep it out of a page's first script. */
export { MediaService } from './media-service';
export { loadDesktopWrapper } from './wrappers';
