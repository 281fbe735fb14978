export * from './daily-report-services';
export { CHANNEL_NAMES, paidThrough, type ChannelName, type ReportedGoods, type ReportedReceipt } from './daily-sums';
