import { makeAutoObservable, reaction } from 'mobx';
import type { LaunchOption } from '../../../../public/edu_sdk';
import type { GlobalStorage } from '../../../services/storage';

/** What the home page hands to the launch page; the listener is the launch page's own. */
export type StoredLaunch = Omit<LaunchOption, 'listener' | 'recordUrl'> & { appId: string };

const DEFAULT_REGION = 'NA';

/** Carries region and launch option from page to page, and over a reload. */
export class HomeStore {
  readonly regionKey = 'home_store_demo_launch_region';
  readonly launchKey = 'home_store_demo_launch_options';
  region = DEFAULT_REGION;
  /** Empty until the home page has been filled in. */
  launchOption: StoredLaunch | Record<string, never> = {};

  constructor(private readonly storage: GlobalStorage) {
    this.load();
    makeAutoObservable<this, 'storage'>(this, { storage: false, launchOption: false }, { autoBind: true });
    reaction(
      () => this.region,
      () => this.saveRegion(),
      { fireImmediately: true },
    );
  }

  setRegion(region: string): void {
    this.region = region;
  }

  setLaunchConfig(option: StoredLaunch): void {
    this.launchOption = option;
    if (option.region) this.region = option.region;
    this.saveRegion();
    this.storage.save(this.launchKey, option);
  }

  clear(): void {
    this.storage.clear(this.launchKey);
    this.storage.clear(this.regionKey);
    this.load();
  }

  private load(): void {
    this.region = (this.storage.read(this.regionKey) as string | null) ?? DEFAULT_REGION;
    this.launchOption = (this.storage.read(this.launchKey) as StoredLaunch | null) ?? {};
  }

  private saveRegion(): void {
    this.storage.save(this.regionKey, this.region);
  }
}
