/*
 * Types the bundle of services that libraryRoutes passes to every route function, each of which
 * takes out what it needs.
 */
import type { Classrooms, Neighbours } from '../../classroom/classrooms';
import type { Host } from '../../host';
import type { Rights } from '../rights';

/** What these routes work with. */
export interface Reach extends Pick<Neighbours, 'channels' | 'boards'> {
  host: Host;
  classrooms: Classrooms;
  rights: Rights;
}
