// The headers that all tests share are compiled together with this program.
int main() {}
