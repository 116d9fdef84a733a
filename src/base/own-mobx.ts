import { configure } from 'mobx';

/**
 * A host page may have a mobx of its own: neither must meet the other's observables. This also sets
 * mobx's counters back, so whoever makes observables imports it before the first of them.
 */
configure({ isolateGlobalState: true });
