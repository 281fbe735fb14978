export type { CloudHost, CloudServiceOptions } from './cloud-host';
export { createCloudService } from './cloud-host';
