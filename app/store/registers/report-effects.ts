/*
 * Answers the requests for a year's list of register months and for one opened register, by
 * passing them to the report service and turning the results into answering actions.
 */
import { Injectable, inject } from '@angular/core';
import { ReportServices } from '../../services/registers';
import { requestServer } from '../frame';
import { ReportActions } from './report-actions';

@Injectable()
export class ReportEffects {
  private readonly services = inject(ReportServices);
  private readonly serve = requestServer();

  readonly list = this.serve.read(ReportActions.requestReports, {
    code: '[142.002]',
    endedBy: [ReportActions.resetReports],
    work: ({ branch, slug, year }) => this.services.getReportsByYear(branch, slug, year),
    // The slug goes back with the months because the reducer files them under it, for instance
    // `reports['report9']`.
    answer: (reports, { slug, year }) => ReportActions.requestedReports({ slug, year, reports }),
  });

  readonly one = this.serve.read(ReportActions.requestReport, {
    code: '[142.001]',
    work: ({ id, slug }) => this.services.getReport(id, slug),
    answer: report => ReportActions.requestedReport({ report }),
  });
}
