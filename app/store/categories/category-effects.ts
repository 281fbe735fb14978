/*
 * Connects the category actions to the service: each effect takes a request action, calls the
 * service with its payload, and wraps the result in the answering action for the reducer. Reads
 * and writes go through the shared server helper.
 */
import { Injectable, inject } from '@angular/core';
import { CategoryServices } from '../../services/categories';
import { requestServer } from '../frame';
import { CategoryActions } from './category-actions';

@Injectable()
export class CategoryEffects {
  private readonly services = inject(CategoryServices);
  /**
   * Must stand above the effects, which use it at once while the fields are being set up.
   */
  private readonly serve = requestServer();

  readonly delete = this.serve.write(CategoryActions.deleteCategory, {
    code: '[133.001]',
    work: ({ category }) => this.services.deleteCategory(category._id),
    answer: category => CategoryActions.deletedCategory({ category }),
  });

  /**
   * resetCategories is named as the end of this read: a list arriving after it would refill the
   * slice just emptied.
   */
  readonly list = this.serve.read(CategoryActions.requestCategories, {
    code: '[133.002]',
    endedBy: [CategoryActions.resetCategories],
    work: ({ find }) => this.services.getCategories(find),
    answer: categories => CategoryActions.requestedCategories({ categories }),
  });

  readonly one = this.serve.read(CategoryActions.requestCategory, {
    code: '[133.003]',
    work: ({ id }) => this.services.getCategory(id),
    answer: category => CategoryActions.requestedCategory({ category }),
  });

  readonly create = this.serve.write(CategoryActions.createCategory, {
    code: '[133.004]',
    work: ({ category }) => this.services.createCategory(category),
    answer: newCategory => CategoryActions.createdCategory({ newCategory }),
  });

  /**
   * The answer carries what the service returned, not what was sent.
   */
  readonly update = this.serve.write(CategoryActions.updateCategory, {
    code: '[133.005]',
    work: ({ _id, category }) => this.services.updateCategory(_id, category),
    answer: category => CategoryActions.updatedCategory({ category }),
  });
}
