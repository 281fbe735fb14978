// The pages' services are injectable classes: outside a browser build their decorators are read at run time.
import '@angular/compiler';
