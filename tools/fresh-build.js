export { buildAll as setup } from '../scripts/prepare.js';
