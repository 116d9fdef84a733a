import { hosts } from '../wire/settings';
import { qualityReportService, type ReportConfig } from './quality-report';
import { getRegion, getSDKDomain } from './regions';

/** Marks reports of a test endpoint. */
const TEST_QOS = 101;

/** Where the services of this page are; the host page may name another domain before it launches. */
export const globalConfigs = {
  /** "%region%" stands for the region's domain code. None = the setting of the page. */
  _sdkDomain: undefined as string | undefined,
  _region: '',

  get sdkDomain(): string {
    return getSDKDomain(this._sdkDomain ?? hosts.restDomainTemplate, this._region);
  },
  get sdkArea() {
    return getRegion(this._region);
  },
  setRegion(region: string): void {
    this._region = region;
  },
  setSDKDomain(template: string): void {
    this._sdkDomain = template;
  },
  setReportConfig(config: ReportConfig = { sdkDomain: hosts.qualityReport, qos: TEST_QOS }): void {
    qualityReportService.initReportConfig(config);
  },
};
