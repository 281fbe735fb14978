export { SeedCategories } from './seed-records';
export { StarterDataService } from './starter-data-service';
