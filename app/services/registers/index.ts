export { ReportServices, type DrugRegisterReport } from './report-services';
