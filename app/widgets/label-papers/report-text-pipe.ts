import { Pipe, type PipeTransform } from '@angular/core';

/** The official form of a drug register: "report9" is ข.ย.9. Anything else stays as it is. */
@Pipe({ name: 'reportText' })
export class ReportTextPipe implements PipeTransform {
  transform<Value>(value: Value): Value | string {
    return typeof value === 'string' ? value.replace(/^report(9|1[0-3])$/, 'ข.ย.$1') : value;
  }
}
