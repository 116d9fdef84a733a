import { ApiBase } from '../session-core/base/api-base';
import { path } from '../session-core/base/path';
import { hosts } from '../wire/settings';

export interface HomeLogin {
  rtmToken: string;
  appId: string;
}

/** Tokens for the test home page, which stands in for a host page with a login of its own. */
export class HomeApi extends ApiBase {
  region = 'CN';
  override prefix = '/edu';

  constructor() {
    super({ appId: '', sdkDomain: '', rtmToken: '', rtmUid: '' });
  }

  async login(userUuid: string): Promise<HomeLogin> {
    const url = path`/v2/users/${userUuid}/token`;
    return (await this.fetch<HomeLogin>({ method: 'GET', url })).data;
  }

  updateConfig({ appId }: { appId: string }): void {
    this.appId = appId;
  }

  setRegion(region: string): void {
    this.region = region;
    const { solutions } = hosts;
    const host = new Map(Object.entries(solutions)).get(region) ?? solutions.CN;
    this.sdkDomain = `${host}/edu`;
    this.prefix = this.sdkDomain;
  }
}

export const homeApi = new HomeApi();
