import { Pipe, type PipeTransform } from '@angular/core';
import { getReportName } from '../../../contracts/rules';

/** The official form of a drug register: "report9" is ข.ย.9. Anything else stays as it is. */
@Pipe({ name: 'reportText' })
export class ReportTextPipe implements PipeTransform {
  transform<Value>(value: Value): Value | string {
    return typeof value === 'string' ? getReportName(value) : value;
  }
}
