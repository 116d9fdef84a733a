import { findProgram } from './chromium.js';

/** The machine's own Firefox: the setting FIREFOX, else the first one on PATH, else undefined. */
export const firefoxPath = () => process.env.FIREFOX || findProgram(['firefox-esr', 'firefox']);
