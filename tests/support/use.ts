import { afterAll, afterEach, beforeAll, expect } from 'vitest';
import { temporaryFolder } from '../../local-services/testing/services';
import { closeBrowser, openPerson, type Person, type PersonOptions } from './browser';
import { startServices, type InnerServices, type ServiceOptions } from './services';

/**
 * The usual frame of a test of whole pages:
 *
 *     const services = useServices();
 *     const people = usePeople();
 *
 *     it('shows the teacher to a student', async () => {
 *       const teacher = await people.open(services().origin);
 */

/** Services for all tests of a file. Call the result inside a test. */
export function useServices(options?: ServiceOptions): () => InnerServices {
  let services: InnerServices;
  beforeAll(async () => {
    services = await startServices(options);
  });
  afterAll(() => services.close());
  return () => services;
}

/** A page of the tests' own, written once for all tests of a file: the setting that has the services show it. */
export function usePage(write: (folder: string) => Promise<void>): { PAGE_DIR: string } {
  const { folder, remove } = temporaryFolder();
  beforeAll(() => write(folder));
  afterAll(remove);
  return { PAGE_DIR: folder };
}

/** People leave after each test, which fails when anything went wrong in one of their pages. */
export function usePeople() {
  const present: Person[] = [];
  afterEach(async () => {
    const faults = present.flatMap((person) => person.faults);
    await Promise.all(present.splice(0).map((person) => person.close()));
    expect(faults).toEqual([]);
  });
  afterAll(closeBrowser);
  return {
    async open(url: string, options?: PersonOptions): Promise<Person> {
      const person = await openPerson(url, options);
      present.push(person);
      return person;
    },
  };
}
