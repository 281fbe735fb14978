export { ReportServices, type DrugRegister } from './report-services';
